// The names that the menus show for a key, or for a button or axis of a game controller.
#include "input/assignment.h"

#include "foundation/text.h"

namespace {

constexpr const char* empty = "-EMPTY-";

// clang-format off
constexpr const char* keyTexts[] = {
    "PAUSE", "ESC", "NUM_1", "NUM_2", "NUM_3", "NUM_4", "NUM_5", "NUM_6", "NUM_7", "NUM_8", "NUM_9", "NUM_0",
    "MINUS", "EQUAL", "BACKSP",
    "TAB", "Q_KEY", "W_KEY", "E_KEY", "R_KEY", "T_KEY", "Y_KEY", "U_KEY", "I_KEY", "O_KEY", "P_KEY",
    "LF_BRKT", "RT_BRKT", "ENTER",
    "CTRL", "A_KEY", "S_KEY", "D_KEY", "F_KEY", "G_KEY", "H_KEY", "J_KEY", "K_KEY", "L_KEY", "SEMI",
    "SNGL_QT", "TILDE",
    "LF_SHFT", "BK_SLSH", "Z_KEY", "X_KEY", "C_KEY", "V_KEY", "B_KEY", "N_KEY", "M_KEY", "COMMA", "PERIOD",
    "FR_SLSH", "RT_SHFT",
    "KP_STAR", "ALT", "SPACE", "CAPS", "F1", "F2", "F3", "F4", "F5", "F6", "F7", "F8", "F9", "F10", "NUM_LK",
    "SCR_LK",
    "KP 7", "KP 8", "KP 9", "KP MNUS", "KP 4", "KP 5", "KP 6", "KP PLUS", "KP 1", "KP 2", "KP 3", "KP 0",
    "KP DOT", empty, empty, "OEM_102", "F11", "F12",
};
static_assert(std::size(keyTexts) == ScanCode::none);

constexpr int firstExtendedKey = 128, lastExtendedKey = 215;
constexpr std::pair<int, const char*> extendedKeyTexts[] = {
    {156, "KP ENT"}, {157, "RT_CTRL"}, {181, "KP SLSH"}, {183, "PRT_SCR"}, {184, "RT ALT"}, {199, "HOME"},
    {200, "UP_ARR"}, {201, "PG_UP"},   {203, "LF_ARR"},  {205, "RT_ARR"},  {207, "END"},    {208, "DN_ARR"},
    {209, "PG_DN"},  {210, "INSERT"},  {211, "DELETE"},  {212, "LF WIN"},  {213, "RT_WIN"}, {214, "APPS"},
};
// clang-format on

const char* GetKeyText(int scanCode) {
    if (scanCode < ScanCode::none) return keyTexts[scanCode];
    if (scanCode < firstExtendedKey || scanCode > lastExtendedKey) return "";
    for (const auto& [code, text] : extendedKeyTexts)
        if (code == scanCode) return text;
    const int plainKey = scanCode - firstExtendedKey;
    return plainKey >= ScanCode::space && plainKey <= ScanCode::scrollLock ? keyTexts[plainKey] : empty;
}

std::string GetElementText(int element) {
    constexpr const char* axes[axisCount] = {"X", "Y", "Z", "RX", "RY", "RZ", "S0", "S1"};
    if (element < JoystickElement::firstHat) return FormatText("%s%c", axes[element / 2], "+-"[element % 2]);
    if (element >= JoystickElement::firstButton)
        return FormatText("B%d", element - JoystickElement::firstButton + 1);
    const int direction = element - JoystickElement::firstHat;
    return FormatText("P%d%c", direction / 4, "URDL"[direction % 4]);
}

}  // namespace

std::string ControlAssignment::GetDescription() const {
    if (IsKey()) return GetKeyText(element);
    return IsOnJoystick() ? FormatText("JOY%d %s", device, GetElementText(element).c_str()) : "";
}
