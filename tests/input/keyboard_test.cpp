// Typed keys, key tests, characters, and the mouse.
#include <SDL.h>

#include "game/osman.h"
#include "input/devices/keyboardlayout.h"
#include "inputtest.h"
#include "platform/videostart.h"
#include "platform/window.h"

namespace {

using Keyboard = InputTest;
using S = ScanCode;
using T = TypedKey;
using Codes = std::vector<uint16_t>;

Codes Typed() {
    const auto keys = hwInput->keyboard.GetFrameTypedKeys();
    return {keys.begin(), keys.end()};
}

TEST_F(Keyboard, WhatIsTypedWithinOneSlowFrameKeepsOrderAndModifiers) {
    HoldKey(S::m, true), HoldKey(S::a, true), HoldKey(S::m, false), HoldKey(S::a, false);
    TapKey(S::a);
    HoldKey(S::leftCtrl, true), TapKey(S::w), HoldKey(S::leftCtrl, false);
    HoldKey(S::capsLock, true), TapKey(S::b), TapKey(S::n1), HoldKey(S::capsLock, false);
    Frame(20);
    EXPECT_EQ(Typed(), (Codes{S::m, S::a, S::a, T::ctrl | S::leftCtrl, T::ctrl | S::w, S::capsLock,
                              T::shift | S::b, S::n1}));
    Frame();
    EXPECT_EQ(Typed(), Codes{});
}

TEST_F(Keyboard, AHeldKeyIsTypedAgainAndAFullQueueDropsKeys) {
    HoldKey(S::f1, true), HoldKey(S::f1, true);  // the operating system's repeat does not count
    Frame(240);
    EXPECT_EQ(Typed(), Codes(3, S::f1));
    for (int key = 2; key < 28; ++key) HoldKey(key, true);
    Frame();
    EXPECT_EQ(Typed().size(), 24u);
    EXPECT_TRUE(IsKeyDownInFrame(27));
}

TEST_F(Keyboard, AKeyThatWasLetGoDuringALongFrameIsTypedOnce) {
    HoldKey(S::enter, true);
    for (int step = 0; step < 800; ++step) Step();
    HoldKey(S::enter, false);
    hwInput->TakeFrameInput();
    EXPECT_EQ(Typed(), Codes{S::enter});
}

TEST_F(Keyboard, MessagesThatNobodyPollsLeaveTheKeysAsTheyAre) {
    HoldKey(S::k, true);
    for (int i = 0; i < 500; ++i) TapKey(S::j);
    hwInput->keyboard.FlushTypedKeys();
    Frame();
    EXPECT_TRUE(IsKeyDownInFrame(S::k));
    EXPECT_EQ(Typed(), Codes{S::k});
}

TEST_F(Keyboard, KeyTestsGoByTheKeysMode) {
    for (const int key : {S::space, S::minus, S::backspace, S::a}) HoldKey(key, true);
    Frame();
    Frame(200);  // long enough for held keys to repeat
    EXPECT_FALSE(IsKeyTriggeredInFrame(S::space));
    EXPECT_TRUE(IsKeyTriggeredInFrame(S::minus));
    EXPECT_FALSE(IsKeyTriggered(S::minus));
    EXPECT_TRUE(IsKeyTriggered(S::backspace));
    EXPECT_TRUE(IsKeyTriggered(S::a));  // goes by the mode of its control, the throttle
    hwInput->keyboard.SetTextEntryKeyModes();
    EXPECT_FALSE(IsKeyTriggered(S::backspace));
}

TEST_F(Keyboard, TextEntrySilencesTheGame) {
    hwInput->keyboard.ownerMask = KeyboardDevice::ownedByTextEntry;
    HoldKey(S::a, true);
    Frame();
    EXPECT_EQ(Typed(), Codes{S::a});
    EXPECT_FALSE(IsKeyTyped(S::a) || IsKeyDownInFrame(S::a) || !GetFrameTypedKeys().empty());
    EXPECT_EQ(GetControlValue(CC_Throttle), 0);
}

TEST_F(Keyboard, AKeyThatIsHeldWhileTextEntryBeginsOrEndsIsNotPressedAnew) {
    HoldKey(S::a, true);
    Frame();
    hwInput->keyboard.ownerMask = KeyboardDevice::ownedByTextEntry;
    Frame(250);  // long enough for a held key to repeat
    EXPECT_EQ(Typed(), Codes{});
    HoldKey(S::l, true);
    Frame();
    EXPECT_EQ(Typed(), Codes{S::l});

    hwInput->keyboard.ownerMask = KeyboardDevice::ownedByGame;
    Frame();
    EXPECT_FALSE(IsFrameControlActive(CC_SpeedLimiter));
    EXPECT_EQ(GetControlValue(CC_Throttle), 1) << "a pedal is where its key is";
    HoldKey(S::l, false);
    Frame();
    HoldKey(S::l, true);
    Frame();
    EXPECT_TRUE(IsFrameControlActive(CC_SpeedLimiter));
}

TEST_F(Keyboard, AKeyThatIsHeldBetweenMenusAndSessionIsNotPressedAnew) {
    HoldKey(S::enter, true);
    Frame();
    EXPECT_EQ(Typed(), Codes{S::enter});
    hwInput->Reinitialise();
    Frame(250);
    EXPECT_EQ(Typed(), Codes{});
    EXPECT_FALSE(hwInput->keyboard.WasKeyPressedInFrame(S::enter));
    HoldKey(S::enter, false);
    Frame();
    HoldKey(S::enter, true);
    Frame();
    EXPECT_EQ(Typed(), Codes{S::enter});
}

TEST_F(Keyboard, AChangeOfControllersDoesNotEndTextEntry) {
    hwInput->keyboard.ownerMask = KeyboardDevice::ownedByTextEntry;
    hwInput->Reinitialise();
    HoldKey(S::a, true);
    Frame();
    EXPECT_EQ(Typed(), Codes{S::a});
    EXPECT_FALSE(IsKeyDownInFrame(S::a));
}

TEST_F(Keyboard, AConsumedKeyIsUpForHalfASecondAndThenPressedAnew) {
    HoldKey(S::space, true);
    Step();
    hwInput->keyboard.ConsumeKey(S::space);
    Frame(195);
    EXPECT_EQ(Typed(), Codes{0});
    EXPECT_FALSE(IsKeyDownInFrame(S::space));
    Frame(10);
    EXPECT_TRUE(IsKeyTriggeredInFrame(S::space));
    EXPECT_EQ(Typed(), Codes{S::space});
}

TEST_F(Keyboard, WithTheFocusAllKeysAreLetGo) {
    HoldKey(S::a, true);
    Step();
    EXPECT_TRUE(hwInput->keyboard.IsKeyDown(S::a));
    osMan->WindowProc({.kind = platform::WindowMessage::keyboardFocus, .value = 0});
    Step();
    EXPECT_FALSE(hwInput->keyboard.IsKeyDown(S::a));
    osMan->WindowProc({.kind = platform::WindowMessage::keyboardFocus, .value = 1});
    Step();
    EXPECT_FALSE(hwInput->keyboard.IsKeyDown(S::a));
    HoldKey(S::a, true);
    Step();
    EXPECT_TRUE(hwInput->keyboard.IsKeyDown(S::a));
}

TEST(KeyboardLayout, TypedKeysBecomeCharacters) {
    constexpr uint16_t english = 0x0409, german = 0x0407, french = 0x040C, british = 0x0809;
    constexpr KeyboardLocks caps{.caps = true}, number{.number = true};
    const struct {
        uint16_t language, code;
        uint8_t character;
        KeyboardLocks locks{};
    } cases[] = {
        {english, 2, '1'},
        {english, T::shift | 12, '_'},
        {english, S::a, 'A', caps},
        {english, 2, '1', caps},
        {english, S::enter, '\r'},
        {english, S::f1, 0},
        {english, S::pad7, 0},
        {german, S::pad7, '7', number},
        {german, 21, 'z'},
        {german, 12, 0xDF},
        {german, T::alt | 12, '\\'},
        {german, T::shift | 40, 0xC4},
        {german, 2, '!', caps},
        {french, 16, 'a'},
        {french, 3, 0xE9},
        {french, T::alt | 3, '~'},
        {french, T::shift | 26, 0xA8},
        {french, T::shift | S::space, ' '},
        {british, T::shift | 4, 0xA3},
    };
    for (const auto& [language, code, character, locks] : cases)
        EXPECT_EQ(ConvertTypedKey(code, locks, language, 0), character)
            << std::hex << language << " " << code;
    EXPECT_EQ(ConvertTypedKey(21, {}, english, german), 'z');
    EXPECT_EQ(KeyboardLayoutTable::Find(KeyboardLayoutTable::hostLayout, S::a), 0);
}

TEST(KeyboardLayout, AKeyIsNamedByWhatItBearsHere) {
    const auto window = platform::Window::Create("Test", {320, 240}, true);
    SDL_Event press{}, text{};
    press.type = SDL_KEYDOWN, press.key.keysym.scancode = SDL_SCANCODE_Z;
    text.type = SDL_TEXTINPUT, text.text.text[0] = 'y';  // a German keyboard
    platform::TranslateEvent(press), platform::TranslateEvent(text);
    EXPECT_EQ(GetLocalKeyCap(S::z), 'y');
    for (const int same : {+S::a, +S::slash, +S::n1, +S::f1, +S::padPeriod, +S::home})
        EXPECT_EQ(GetLocalKeyCap(same), 0) << same;

    constexpr uint16_t host = KeyboardLayoutTable::hostLayout;
    for (const auto& [typed, character] :
         {std::pair{"\u0142", 'l'}, {"\u021A", 'T'}, {"\u00FF", 'y'}, {"\u0416", '\0'}}) {
        SDL_strlcpy(text.text.text, typed, sizeof text.text.text);
        platform::TranslateEvent(press), platform::TranslateEvent(text);
        EXPECT_EQ(ConvertTypedKey(S::z, {}, host, host), character) << typed;
    }
}

TEST(KeyboardLayout, EveryTableHasEachLetterOnceAndEndsWithThePadsPoint) {
    for (uint16_t language = 0x0400; language < 0x5100; ++language) {
        std::string letters;
        for (uint16_t key = 2; key <= S::slash; ++key) {
            const uint8_t letter = KeyboardLayoutTable::Find(language, key);
            if (letter < 'a' || letter > 'z') continue;
            letters += char(letter);
            ASSERT_EQ(KeyboardLayoutTable::Find(language, T::shift | key), letter - 32) << language;
        }
        std::ranges::sort(letters);
        ASSERT_EQ(letters, "abcdefghijklmnopqrstuvwxyz") << language;
        for (const int code : {int(S::padPeriod), T::shift | S::padPeriod})
            ASSERT_THAT(KeyboardLayoutTable::Find(language, uint16_t(code)), testing::AnyOf('.', ','))
                << language;
    }
}

class Mouse : public InputTest {
  protected:
    using Message = platform::WindowMessage;
    Mouse() { mouse.SetRange(639, 479); }
    std::pair<int, int> MoveTo(int x, int y) {
        osMan->WindowProc({.kind = Message::mouseMove, .x = x, .y = y});
        return {mouse.x, mouse.y};
    }
    MouseState& mouse = hwInput->mouse;
};

TEST_F(Mouse, FollowsTheMessages) {
    EXPECT_EQ(MoveTo(9000, -5), std::pair(638, 0));
    EXPECT_NEAR(mouse.normalisedX, 2, 0.01);
    for (const int notches : {1, 3, -1}) osMan->WindowProc({.kind = Message::mouseWheel, .value = notches});
    osMan->WindowProc({.kind = Message::mouseButton, .index = 2, .value = 1});
    EXPECT_EQ(mouse.wheel, 1);
    EXPECT_TRUE(mouse.rightButton && !mouse.leftButton);
}

TEST_F(Mouse, AClickShorterThanAFrameIsTakenOnce) {
    using enum MouseState::Button;
    for (const MouseState::Button button : {left, middle, right}) {
        for (const int down : {1, 0})
            osMan->WindowProc({.kind = Message::mouseButton, .index = int(button), .value = down});
        EXPECT_TRUE(mouse.TakeButton(button));
        EXPECT_FALSE(mouse.TakeButton(button));
    }
}

TEST_F(Mouse, AClickIsWhereItWasMadeThoughThePointerHasGoneOn) {
    const auto button = [&](int down) { osMan->WindowProc({.kind = Message::mouseButton, .value = down}); };
    const std::pair press(50, 60), release(52, 61), now(300, 200);
    MoveTo(press.first, press.second), button(1);
    MoveTo(release.first, release.second), button(0);
    MoveTo(now.first, now.second);
    for (const auto& place : {press, release, now}) EXPECT_EQ(mouse.TakePlace(), place);

    button(1), button(0);
    mouse.ForgetClicks();
    MoveTo(70, 80);
    EXPECT_EQ(mouse.TakePlace(), std::pair(70, 80));
}

TEST_F(Mouse, ConfinedItWrapsOrStaysInTheCentre) {
    mouse.Confine(true);
    EXPECT_EQ(MoveTo(0, 479), std::pair(637, 1));
    HideMouseCursor();
    mouse.Confine(true);
    const int before = mouse.movedX;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(MoveTo(330, 200), std::pair(320, 240));
    EXPECT_EQ(mouse.movedX - before, 30);

    osMan->WindowProc({.kind = Message::keyboardFocus, .value = 0});
    EXPECT_EQ(MoveTo(600, 200), std::pair(600, 200)) << "it can leave for the window that is active now";
    osMan->WindowProc({.kind = Message::keyboardFocus, .value = 1});
    EXPECT_EQ(MoveTo(5, 400), std::pair(320, 240));
    EXPECT_EQ(mouse.movedX - before, 30) << "its way there and back has turned no view";
    MoveTo(330, 240);
    EXPECT_EQ(mouse.movedX - before, 40);
}

TEST_F(Mouse, PointsIntoAPictureThatTheWindowShowsScaled) {
    ASSERT_TRUE(osMan->CreateMainWindow(320, 240, false));
    EXPECT_EQ(MoveTo(160, 60), std::pair(320, 120));
    EXPECT_EQ(MoveTo(319, 239), std::pair(638, 478));
    HideMouseCursor();
    mouse.Confine(true);
    EXPECT_EQ(MoveTo(170, 120), std::pair(320, 240));
    const int before = mouse.movedX;
    MoveTo(160, 120);  // the pointer has been put there by the game itself
    EXPECT_EQ(mouse.movedX, before);
}

TEST_F(Mouse, HasItsFourShapesWithoutCursorFiles) {
    mouse.LoadCursors();
    EXPECT_TRUE(mouse.SetCursorShape(3));
    EXPECT_FALSE(mouse.SetCursorShape(4));
    EXPECT_EQ(mouse.GetCursorShape(), 3);
}

}  // namespace
