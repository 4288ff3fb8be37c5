#include "platform/window.h"

#include <SDL.h>
#include <gtest/gtest.h>

#include <csignal>
#include <cstring>
#include <vector>

#include "platform/videostart.h"

namespace {

using platform::WindowMessage;

std::vector<WindowMessage> Pump() {
    std::vector<WindowMessage> messages;
    platform::PumpMessages([&](const WindowMessage& message) {
        if (message.kind != WindowMessage::none) messages.push_back(message);
    });
    return messages;
}

TEST(Window, OpensPlacesAndCloses) {
    const auto window = platform::Window::Create("Test", {320, 240}, true);
    ASSERT_TRUE(window);
    EXPECT_EQ(window->GetClientRect().Width(), 320);
    window->Place({400, 300});
    EXPECT_EQ(window->GetClientRect().Height(), 300);
    EXPECT_GT(platform::GetMonitorRect(0).Width(), 0);
    EXPECT_FALSE(platform::Window::CreateSplash("BM, but no picture"));
}

TEST(Window, AClosedTerminalAsksForTheEndOnce) {
    SDL_Quit();                    // an earlier test may have opened a window in this process
    std::signal(SIGHUP, SIG_DFL);  // the tests may have been started with nohup
    const auto window = platform::Window::Create("Test", {320, 240}, true);
    ASSERT_TRUE(window);
    for (const size_t requests : {1, 0}) {
        std::raise(SIGHUP);
        const std::vector<WindowMessage> messages = Pump();
        EXPECT_EQ(std::ranges::count(messages, WindowMessage::quit, &WindowMessage::kind), requests);
    }
}

TEST(Window, MessagesKeepTheirAccents) {
    testing::internal::CaptureStderr();
    platform::ShowMessageBox("M\xfcller, M\xfcnchen", "Error");
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "Error: Müller, München\n");
}

TEST(Window, FitsTheMonitorsThatItsPictureIsFor) {
    using platform::Rect;
    const Rect three[] = {{0, 0, 1280, 720}, {1280, 0, 2560, 720}, {2560, 0, 3840, 720}};
    const Rect wide[] = {{0, 0, 1366, 768}, {1366, 0, 3286, 1080}};
    const struct {
        std::span<const Rect> monitors;
        platform::WindowPlacement wanted;
        Rect place;
    } cases[] = {{three, {640, 480, true, 1}, {1600, 120, 2240, 600}},
                 {three, {640, 480, false, 1}, {1280, 0, 2560, 720}},
                 {three, {3840, 720, true, 0}, {0, 0, 3840, 720}},
                 {three, {3840, 720, true, 1}, {0, 0, 3840, 720}},
                 {three, {7680, 1440, true, 1}, {0, 0, 3840, 720}},
                 {wide, {1920, 1080, true, 0}, {0, 0, 1365, 768}},
                 {{three, 1}, {3840, 720, true, 0}, {0, 240, 1280, 480}},
                 {{}, {640, 480, true, 0}, {0, 0, 640, 480}}};
    for (const auto& c : cases)
        EXPECT_EQ(FindWindowPlace(c.wanted, c.monitors), c.place) << c.wanted.width << " " << c.place.left;
}

TEST(Window, TranslatesInput) {
    const auto window = platform::Window::Create("Test", {320, 240}, true);
    ASSERT_TRUE(window);
    Pump();
    const auto push = [](SDL_Event event) { ASSERT_EQ(SDL_PushEvent(&event), 1); };
    const auto pushKey = [&](uint32_t type, SDL_Scancode code) {
        SDL_Event event{};
        event.type = type;
        event.key.keysym.scancode = code;
        push(event);
    };
    pushKey(SDL_KEYDOWN, SDL_SCANCODE_Z);
    pushKey(SDL_KEYDOWN, SDL_SCANCODE_UP);
    push({.type = SDL_QUIT});

    const std::vector<WindowMessage> messages = Pump();
    ASSERT_EQ(messages.size(), 3u);
    EXPECT_EQ(messages[0].index, 44);
    EXPECT_EQ(messages[1].index, 200);
    EXPECT_EQ(messages[2].kind, WindowMessage::quit);
    EXPECT_TRUE(platform::IsKeyDown(44));
    pushKey(SDL_KEYUP, SDL_SCANCODE_Z);
    Pump();
    EXPECT_FALSE(platform::IsKeyDown(44));
    EXPECT_TRUE(platform::IsKeyDown(200));
    EXPECT_FALSE(platform::IsKeyDown(300));

    // Newer versions of the library do not take these two from a program.
    SDL_Event wheel{}, text{};
    wheel.type = SDL_MOUSEWHEEL, wheel.wheel.y = -2;
    EXPECT_EQ(platform::TranslateEvent(wheel).value, -2);
    text.type = SDL_TEXTINPUT;
    std::strcpy(text.text.text, "\xC3\xA9");  // the layout puts an accent on this key
    const WindowMessage character = platform::TranslateEvent(text);
    EXPECT_EQ(character.kind, WindowMessage::character);
    EXPECT_EQ(character.value, 0xE9);
    EXPECT_EQ(platform::GetKeyCharacter(200, false, false), 0xE9u);  // what this key has typed
    EXPECT_EQ(platform::GetKeyCharacter(30, true, false), uint32_t('A'));
    EXPECT_EQ(platform::GetKeyCharacter(2, true, false), uint32_t('!'));
    EXPECT_EQ(platform::GetKeyCharacter(1000, false, false), 0u);
}

TEST(Window, TellsOnlyWhereAMoveOfThePointerEnds) {
    const auto window = platform::Window::Create("Test", {320, 240}, false);
    ASSERT_TRUE(window);
    Pump();
    for (const int x : {10, 20, 0, 30, 40}) {
        SDL_Event event{};
        event.type = x == 0 ? SDL_MOUSEWHEEL : SDL_MOUSEMOTION;
        if (x != 0) event.motion.x = x;
        ASSERT_EQ(SDL_PushEvent(&event), 1);
    }
    const std::vector<WindowMessage> messages = Pump();
    ASSERT_EQ(messages.size(), 3u);
    EXPECT_EQ(messages[0].x, 20);
    EXPECT_EQ(messages[1].kind, WindowMessage::mouseWheel);
    EXPECT_EQ(messages[2].x, 40);
}

// A 16 x 16 cursor file with one bit a pixel.
std::string MakeCursorFile() {
    std::string file;
    const auto append = [&](uint32_t value, int bytes) {
        file.append(reinterpret_cast<const char*>(&value), size_t(bytes));
    };
    constexpr uint32_t pictureSize = 40 + 2 * 4 + 2 * 16 * 4;
    append(0, 2), append(2, 2), append(1, 2);                                // a cursor, one picture
    append(16, 1), append(16, 1), append(0, 2), append(3, 2), append(5, 2);  // size, hot spot
    append(pictureSize, 4), append(22, 4);
    append(40, 4), append(16, 4), append(32, 4), append(1, 2), append(1, 2);
    file.append(24, '\0');
    append(0, 4), append(0xFFFFFF, 4);
    file.append(2 * 16 * 4, '\x55');
    return file;
}

TEST(Window, MakesCursorsFromFiles) {
    const std::string file = MakeCursorFile();
    const auto cursor = platform::MakeCursor(file);
    EXPECT_TRUE(cursor);
    platform::SetCursor(cursor);
    platform::SetCursor(nullptr);
    for (size_t size = 0; size < file.size(); size += 9)
        EXPECT_FALSE(platform::MakeCursor(std::string_view(file).substr(0, size))) << size;
    EXPECT_TRUE(platform::GetStockCursor(0));
    EXPECT_FALSE(platform::GetStockCursor(4));
}

}  // namespace
