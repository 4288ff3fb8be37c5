// What keyboard, mouse and desktop tell a window.
#include <SDL.h>

#include <array>
#include <atomic>

#include "platform/videostart.h"
#include "platform/window.h"

namespace platform {

// --- keyboard -------------------------------------------------------------------------------------

namespace {

// `library` is the key as SDL numbers it, `code` the number used in messages and by the functions
// below. Two keys may share a code, as both with 43 do.
struct ScanCodePair {
    SDL_Scancode library;
    uint8_t code;
};
// The keys whose codes do not follow a rule. `GetScanCodes` counts those of letters, digits and function
// keys.
constexpr ScanCodePair singleKeys[] = {
    {SDL_SCANCODE_ESCAPE, 1},        {SDL_SCANCODE_0, 11},
    {SDL_SCANCODE_MINUS, 12},        {SDL_SCANCODE_EQUALS, 13},
    {SDL_SCANCODE_BACKSPACE, 14},    {SDL_SCANCODE_TAB, 15},
    {SDL_SCANCODE_LEFTBRACKET, 26},  {SDL_SCANCODE_RIGHTBRACKET, 27},
    {SDL_SCANCODE_RETURN, 28},       {SDL_SCANCODE_LCTRL, 29},
    {SDL_SCANCODE_SEMICOLON, 39},    {SDL_SCANCODE_APOSTROPHE, 40},
    {SDL_SCANCODE_GRAVE, 41},        {SDL_SCANCODE_LSHIFT, 42},
    {SDL_SCANCODE_BACKSLASH, 43},    {SDL_SCANCODE_NONUSHASH, 43},
    {SDL_SCANCODE_COMMA, 51},        {SDL_SCANCODE_PERIOD, 52},
    {SDL_SCANCODE_SLASH, 53},        {SDL_SCANCODE_RSHIFT, 54},
    {SDL_SCANCODE_KP_MULTIPLY, 55},  {SDL_SCANCODE_LALT, 56},
    {SDL_SCANCODE_SPACE, 57},        {SDL_SCANCODE_CAPSLOCK, 58},
    {SDL_SCANCODE_NUMLOCKCLEAR, 69}, {SDL_SCANCODE_SCROLLLOCK, 70},
    {SDL_SCANCODE_KP_7, 71},         {SDL_SCANCODE_KP_8, 72},
    {SDL_SCANCODE_KP_9, 73},         {SDL_SCANCODE_KP_MINUS, 74},
    {SDL_SCANCODE_KP_4, 75},         {SDL_SCANCODE_KP_5, 76},
    {SDL_SCANCODE_KP_6, 77},         {SDL_SCANCODE_KP_PLUS, 78},
    {SDL_SCANCODE_KP_1, 79},         {SDL_SCANCODE_KP_2, 80},
    {SDL_SCANCODE_KP_3, 81},         {SDL_SCANCODE_KP_0, 82},
    {SDL_SCANCODE_KP_PERIOD, 83},    {SDL_SCANCODE_NONUSBACKSLASH, 86},
    {SDL_SCANCODE_F11, 87},          {SDL_SCANCODE_F12, 88},
    {SDL_SCANCODE_F13, 100},         {SDL_SCANCODE_F14, 101},
    {SDL_SCANCODE_F15, 102},         {SDL_SCANCODE_KP_EQUALS, 141},
    {SDL_SCANCODE_KP_ENTER, 156},    {SDL_SCANCODE_RCTRL, 157},
    {SDL_SCANCODE_KP_COMMA, 179},    {SDL_SCANCODE_KP_DIVIDE, 181},
    {SDL_SCANCODE_PRINTSCREEN, 183}, {SDL_SCANCODE_RALT, 184},
    {SDL_SCANCODE_PAUSE, 197},       {SDL_SCANCODE_HOME, 199},
    {SDL_SCANCODE_UP, 200},          {SDL_SCANCODE_PAGEUP, 201},
    {SDL_SCANCODE_LEFT, 203},        {SDL_SCANCODE_RIGHT, 205},
    {SDL_SCANCODE_END, 207},         {SDL_SCANCODE_DOWN, 208},
    {SDL_SCANCODE_PAGEDOWN, 209},    {SDL_SCANCODE_INSERT, 210},
    {SDL_SCANCODE_DELETE, 211},      {SDL_SCANCODE_LGUI, 219},
    {SDL_SCANCODE_RGUI, 220},        {SDL_SCANCODE_APPLICATION, 221},
};
// Codes run along the rows of the keyboard while SDL numbers letters by the alphabet, hence the
// detour over these strings. Their order gives the codes.
constexpr std::string_view letterRows[] = {"QWERTYUIOP", "ASDFGHJKL", "ZXCVBNM"};
// The code of each row's first letter: Q is 16, A is 30 and Z is 44. The rows end at 25, 38 and
// 50, just before codes listed in `singleKeys`.
constexpr uint8_t letterRowCodes[] = {16, 30, 44};

using ScanCodeTable = std::array<uint8_t, SDL_NUM_SCANCODES>;
// Indexed by SDL's scan code. The table is built at the first call and not changed after, and 0
// marks a key without a code.
const ScanCodeTable& GetScanCodes() {
    static const ScanCodeTable table = [] {
        ScanCodeTable codes{};
        for (const ScanCodePair& pair : singleKeys) codes[size_t(pair.library)] = pair.code;
        // SDL puts 0 behind 9, so only 1 to 9 can be counted, with codes 2 to 10. F1 to F10 get 59
        // to 68; the later function keys do not continue this and stand in `singleKeys`.
        for (int i = 0; i < 9; ++i) codes[size_t(SDL_SCANCODE_1 + i)] = uint8_t(2 + i);
        for (int i = 0; i < 10; ++i) codes[size_t(SDL_SCANCODE_F1 + i)] = uint8_t(59 + i);
        // W, for example, is the second letter of the first row and gets 16 + 1 = 17.
        for (size_t row = 0; row < std::size(letterRows); ++row)
            for (size_t i = 0; i < letterRows[row].size(); ++i)
                codes[size_t(SDL_SCANCODE_A + letterRows[row][i] - 'A')] = uint8_t(letterRowCodes[row] + i);
        return codes;
    }();
    return table;
}

// Indexed by code and written by `TranslateEvent`. The values are atomic, so `IsKeyDown` can be
// asked from another thread. Keys without a code share entry 0, which `IsKeyDown` does not report.
std::array<std::atomic<bool>, 256> keysDown;
std::atomic<bool> capsLock{false}, numLock{false};

// What a key writes depends on these modifiers. `typedCharacters` keeps what was written so far, as the
// library tells characters only when they are typed.
enum ModifierState { plain, shifted, alternate, modifierStates };
// Indexed by modifier state and then by code. 0 means that nothing was typed with that key yet.
std::array<std::array<std::atomic<uint32_t>, 256>, modifierStates> typedCharacters;
// The key pressed last and the modifiers at that time, for the main thread. The library knows only the
// modifiers after the newest event, even while older ones still wait.
int32_t lastKey = 0;
ModifierState lastKeyState = plain;

// The right Alt key goes before Shift, so both together count as `alternate`.
ModifierState GetModifierState(uint16_t modifiers) {
    if (modifiers & (KMOD_RALT | KMOD_MODE)) return alternate;
    return modifiers & KMOD_SHIFT ? shifted : plain;
}

// Decodes UTF-8. The first byte tells how many follow and how many of its own bits count: C3 A9
// has one more byte, keeps 3 from the first and gives 3 << 6 | 0x29 = 0xE9. Empty text gives 0,
// and whatever follows the first character is ignored.
uint32_t FirstCodePoint(const char* text) {
    const auto byte = [&](int i) { return uint32_t(uint8_t(text[i])); };
    if (byte(0) < 0x80) return byte(0);
    const int more = byte(0) >= 0xF0 ? 3 : byte(0) >= 0xE0 ? 2 : 1;
    uint32_t code = byte(0) & (0x3Fu >> more);
    for (int i = 1; i <= more; ++i) {
        // The zero at the end of the text fails this test too, so a character cut short is not
        // read past its end.
        if ((byte(i) & 0xC0) != 0x80) return 0;
        code = code << 6 | (byte(i) & 0x3F);
    }
    return code;
}

}  // namespace

bool IsKeyDown(int32_t scanCode) { return scanCode > 0 && scanCode < 256 && keysDown[size_t(scanCode)]; }
// Both locks are as of the last key event translated. A change made elsewhere shows only with the
// next one.
bool IsCapsLockOn() { return capsLock; }
bool IsNumLockOn() { return numLock; }

// What was really typed goes first, as it fits the user's layout. Until then the character is
// worked out from SDL's key name, and Shift from the American layout. 0 means that no character is
// known.
uint32_t GetKeyCharacter(int32_t scanCode, bool shift, bool alternateGraphic) {
    if (scanCode <= 0 || scanCode > 255) return 0;
    const ModifierState state = alternateGraphic ? alternate : shift ? shifted : plain;
    if (const uint32_t typed = typedCharacters[state][size_t(scanCode)]) return typed;
    // Nothing tells what the alternate level of a key holds until it has been typed.
    if (state == alternate) return 0;

    const ScanCodeTable& codes = GetScanCodes();
    // Looks the table up backwards. Of two keys with one code the first in SDL's order is found.
    // Code 0 was refused above, so keys without a code cannot match.
    const auto found = std::find(codes.begin(), codes.end(), uint8_t(scanCode));
    if (found == codes.end()) return 0;
    const SDL_Keycode key = SDL_GetKeyFromScancode(SDL_Scancode(found - codes.begin()));
    // Below 32 are control characters such as Return and Tab. The mask marks keys that have no
    // character, such as the arrows.
    if (key < 32 || key & SDLK_SCANCODE_MASK) return 0;
    if (!shift) return uint32_t(key);
    if (key >= 'a' && key <= 'z') return uint32_t(key - 32);
    // Both strings must stay in step, as a key and its shifted character share a position: `;` and
    // `:` are both at 15.
    constexpr std::string_view keys = "1234567890-=[]\\;'`,./", shiftedKeys = "!@#$%^&*()_+{}|:\"~<>?";
    // Keys from 128 on would not survive the cast to `char` and could match a wrong one. They are
    // returned unshifted.
    const size_t at = key < 128 ? keys.find(char(key)) : std::string_view::npos;
    return at == std::string_view::npos ? uint32_t(key) : uint32_t(shiftedKeys[at]);
}

uint16_t GetKeyboardLanguage() {
    struct Language {
        std::string_view language, country;
        uint16_t id;
    };
    // A language's first line stands for all countries that have none of their own.
    static constexpr Language languages[] = {
        {"da", "", 0x0406},   {"nb", "", 0x0414},   {"no", "", 0x0414},   {"nn", "", 0x0814},
        {"de", "", 0x0407},   {"de", "AT", 0x0C07}, {"de", "CH", 0x0807}, {"de", "LI", 0x1407},
        {"es", "", 0x040A},   {"es", "MX", 0x080A}, {"es", "AR", 0x2C0A}, {"es", "CL", 0x340A},
        {"fi", "", 0x040B},   {"sv", "", 0x041D},   {"sv", "FI", 0x081D}, {"fr", "", 0x040C},
        {"fr", "BE", 0x080C}, {"fr", "CA", 0x0C0C}, {"fr", "CH", 0x100C}, {"fr", "LU", 0x140C},
        {"fr", "MC", 0x180C}, {"hu", "", 0x040E},   {"it", "", 0x0410},   {"it", "CH", 0x0810},
        {"nl", "", 0x0413},   {"nl", "BE", 0x0813}, {"pt", "", 0x0816},   {"pt", "BR", 0x0416},
        {"hr", "", 0x041A},   {"hr", "BA", 0x101A}, {"en", "GB", 0x0809}, {"en", "CA", 0x1009},
    };
    constexpr uint16_t unitedStates = 0x0409;
    SDL_Locale* locales = SDL_GetPreferredLocales();
    uint16_t id = unitedStates;
    // Only the most preferred language counts. SDL ends the list with an entry whose language is
    // null, so the first may already be that end.
    if (locales && locales[0].language) {
        const std::string_view country = locales[0].country ? locales[0].country : "";
        // The last match wins, so a language's general line must stand before those of its
        // countries. German in Austria first gets 0x0407 and then 0x0C07. English in any country
        // but the two listed matches nothing and stays American.
        for (const Language& language : languages)
            if (language.language == locales[0].language &&
                (language.country.empty() || language.country == country))
                id = language.id;
    }
    // Only now, as `country` and the comparisons read from this list.
    SDL_free(locales);
    return id;
}

// --- messages -------------------------------------------------------------------------------------

WindowMessage TranslateEvent(const SDL_Event& event) {
    // Besides translating, this keeps the key states, locks and typed characters up to date, so
    // each event should pass through here once and in order. Events not handled below keep the
    // default kind but still carry the event itself.
    WindowMessage message;
    const auto set = [&](WindowMessage::Kind kind, int32_t value = 0, int32_t index = 0) {
        message.kind = kind, message.value = value, message.index = index;
    };
    switch (event.type) {
        case SDL_QUIT:
            set(WindowMessage::quit);
            break;
        case SDL_WINDOWEVENT:
            if (event.window.event == SDL_WINDOWEVENT_CLOSE) set(WindowMessage::quit);
            if (event.window.event == SDL_WINDOWEVENT_FOCUS_GAINED) set(WindowMessage::keyboardFocus, 1);
            if (event.window.event == SDL_WINDOWEVENT_FOCUS_LOST) set(WindowMessage::keyboardFocus, 0);
            break;
        case SDL_JOYDEVICEADDED:
        case SDL_JOYDEVICEREMOVED:
            set(WindowMessage::deviceChange);
            break;
        case SDL_MOUSEMOTION:
            set(WindowMessage::mouseMove);
            message.x = event.motion.x, message.y = event.motion.y;
            break;
        case SDL_MOUSEBUTTONDOWN:
        case SDL_MOUSEBUTTONUP:
            // Further buttons give no mouse message. The index is 0 for left, 1 for middle and 2
            // for right, which the assertion ties to SDL's numbers.
            if (event.button.button > SDL_BUTTON_RIGHT) break;
            static_assert(SDL_BUTTON_LEFT == 1 && SDL_BUTTON_MIDDLE == 2 && SDL_BUTTON_RIGHT == 3);
            set(WindowMessage::mouseButton, event.type == SDL_MOUSEBUTTONDOWN, event.button.button - 1);
            message.x = event.button.x, message.y = event.button.y;
            break;
        case SDL_MOUSEWHEEL:
            set(WindowMessage::mouseWheel, event.wheel.y);
            break;
        case SDL_KEYDOWN:
        case SDL_KEYUP: {
            const int32_t code = GetScanCodes()[size_t(event.key.keysym.scancode)];
            const bool down = event.type == SDL_KEYDOWN;
            keysDown[size_t(code)] = down;
            capsLock = SDL_GetModState() & KMOD_CAPS;
            numLock = SDL_GetModState() & KMOD_NUM;
            if (down) lastKey = code, lastKeyState = GetModifierState(event.key.keysym.mod);
            set(WindowMessage::key, down, code);
            break;
        }
        case SDL_TEXTINPUT: {
            const uint32_t character = FirstCodePoint(event.text.text);
            // With Caps Lock on, a capital would be remembered as the key's plain character. The
            // text is put down to the key pressed last, so this relies on text arriving after its
            // key press and before the next one.
            if (!capsLock) typedCharacters[lastKeyState][size_t(lastKey)] = character;
            set(WindowMessage::character, int32_t(character), lastKey);
            break;
        }
        default:
            break;
    }
    // Points to the caller's event. In `PumpMessages` that is the loop's own variable, so a
    // procedure must not keep the pointer after it returns.
    message.event = &event;
    return message;
}

namespace {

// Looks at the queue without taking anything from it, and sees only what is already there.
bool IsNextEventMove() {
    SDL_Event next;
    return SDL_PeepEvents(&next, 1, SDL_PEEKEVENT, SDL_FIRSTEVENT, SDL_LASTEVENT) == 1 &&
           next.type == SDL_MOUSEMOTION;
}

}  // namespace

// Of several mouse moves in a row only the last is passed on. A procedure that puts the pointer back after
// each move would otherwise take the next ones for moves from there.
void PumpMessages(const std::function<void(const WindowMessage&)>& procedure) {
    // For two moves, a key and a third move, the second move, the key and the third are passed on:
    // moves are not merged across other events.
    for (SDL_Event event; SDL_PollEvent(&event);)
        if (event.type != SDL_MOUSEMOTION || !IsNextEventMove()) procedure(TranslateEvent(event));
}

}  // namespace platform
