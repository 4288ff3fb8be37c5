#include "input/devices/keyboardlayout.h"

#include <algorithm>
#include <string_view>
#include <vector>

#include "input/scancodes.h"
#include "platform/window.h"

namespace {

using S = ScanCode;

// Each text has one character for each key, in the order of the scan codes: the row of digits, the three rows
// of letters, the key beside the left Shift, and the pad's point. The second row of letters ends with the key
// left of the digits, and the third begins with the key beside Enter. A blank means that the key has no
// character.
struct Layout {
    std::vector<uint16_t> languages;
    std::u32string_view plain, shifted;
    std::u32string_view withAlt;  // pairs of characters: what a key writes alone, and what it writes with Alt
};

// clang-format off
const Layout layouts[] = {
    {{0x0406, 0x0414, 0x0814},  // Danish and Norwegian
     U"1234567890+´" "qwertyuiopå¨" "asdfghjklæø½" "'zxcvbnm,.-" "<,",
     U"!\"#¤%&/()=?`" "QWERTYUIOPÅ^" "ASDFGHJKLÆØ§" "*ZXCVBNM;:_" ">,", U"2@3£4$7{8[9]0}´|¨~<\\"},
    {{0x0407, 0x0C07},  // German
     U"1234567890ß´" "qwertzuiopü+" "asdfghjklöä^" "#yxcvbnm,.-" "<,",
     U"!\"§$%&/()=?`" "QWERTZUIOPÜ*" "ASDFGHJKLÖÄ°" "'YXCVBNM;:_" ">,", U"2²3³7{8[9]0}ß\\q@+~mµ<|"},
    {{0x040A, 0x0C0A},  // Spanish
     U"1234567890'¡" "qwertyuiop`+" "asdfghjklñ´º" "çzxcvbnm,.-" "<.",
     U"!\"·$%&/()=?¿" "QWERTYUIOP^*" "ASDFGHJKLÑ¨ª" "ÇZXCVBNM;:_" ">.", U"1|2@3#4~6¬`[+]´{º\\ç}"},
    {{0x040B, 0x041D, 0x081D},  // Swedish and Finnish
     U"1234567890+´" "qwertyuiopå¨" "asdfghjklöä§" "'zxcvbnm,.-" "<,",
     U"!\"#¤%&/()=?`" "QWERTYUIOPÅ^" "ASDFGHJKLÖÄ½" "*ZXCVBNM;:_" ">,", U"2@3£4$7{8[9]0}+\\¨~mµ<|"},
    {{0x040C, 0x140C, 0x180C},  // French
     U"&é\"'(-è_çà)=" "azertyuiop^$" "qsdfghjklmù²" "*wxcvbn,;:!" "<.",
     U"1234567890°+" "AZERTYUIOP¨£" "QSDFGHJKLM% " "µWXCVBN?./§" ">.", U"é~\"#'{([-|è`_\\ç^à@)]=}$¤"},
    {{0x040E},  // Hungarian
     U"123456789öüó" "qwertzuiopőú" "asdfghjkléá0" "űyxcvbnm,.-" "í,",
     U"'\"+!%/=()ÖÜÓ" "QWERTZUIOPŐÚ" "ASDFGHJKLÉÁ§" "ŰYXCVBNM?:_" "Í,",
     U"1~3^7`q\\w|f[g]é$áßy>x#c&v@b{n},;-*í<"},
    {{0x0410, 0x0810},  // Italian
     U"1234567890'ì" "qwertyuiopè+" "asdfghjklòà\\" "ùzxcvbnm,.-" "<.",
     U"!\"£$%&/()=?^" "QWERTYUIOPé*" "ASDFGHJKLç°|" "§ZXCVBNM;:_" ">.", U"è[+]ò@à#"},
    {{0x0413},  // Dutch
     U"1234567890/°" "qwertyuiop¨*" "asdfghjkl+´@" "<zxcvbnm,.-" "],",
     U"!\"#$%&_()'?~" "QWERTYUIOP^|" "ASDFGHJKL±`§" ">ZXCVBNM;:=" "[,", U"2²3³4¼5½7£8{9}/\\sß@¬z«x»c¢mµ.·"},
    {{0x0416},  // Portuguese (Brazil)
     U"1234567890-=" "qwertyuiop´[" "asdfghjklç~'" "]zxcvbnm,.;" "\\,",
     U"!@#$%¨&*()_+" "QWERTYUIOP`{" "ASDFGHJKLÇ^\"" "}ZXCVBNM<>:" "|,", U"2²3³4£5¢6¬=§q/w?e°[ª]º"},
    {{0x041A, 0x101A},  // Croatian
     U"1234567890'+" "qwertzuiopšđ" "asdfghjklčć¸" "žyxcvbnm,.-" "<,",
     U"!\"#$%&/()=?*" "QWERTZUIOPŠĐ" "ASDFGHJKLČĆ¨" "ŽYXCVBNM;:_" ">,", U"1~3^7`q\\w|f[g]ćßv@b{n}m§"},
    {{0x0807},  // Swiss German
     U"1234567890'^" "qwertzuiopü¨" "asdfghjklöä§" "$yxcvbnm,.-" "<.",
     U"+\"*ç%&/()=?`" "QWERTZUIOPè!" "ASDFGHJKLéà°" "£YXCVBNM;:_" ">.", U"2@3#6¬7|8¢'´^~ü[¨]ä{$}<\\"},
    {{0x0809},  // English (United Kingdom)
     U"1234567890-=" "qwertyuiop[]" "asdfghjkl;'`" "#zxcvbnm,./" "\\.",
     U"!\"£$%^&*()_+" "QWERTYUIOP{}" "ASDFGHJKL:@¬" "~ZXCVBNM<>?" "|.", U""},
    {{0x080C, 0x0813},  // Belgian
     U"&é\"'(§è!çà)-" "azertyuiop^$" "qsdfghjklmù²" "µwxcvbn,;:=" "<.",
     U"1234567890°_" "AZERTYUIOP¨*" "QSDFGHJKLM%³" "£WXCVBN?./+" ">.", U"&|é@\"#§^ç{à}^[$]ù´µ`=~<\\"},
    {{0x0816},  // Portuguese
     U"1234567890'«" "qwertyuiop+´" "asdfghjklçº\\" "~zxcvbnm,.-" "<.",
     U"!\"#$%&/()=?»" "QWERTYUIOP*`" "ASDFGHJKLÇª|" "^ZXCVBNM;:_" ">.", U"2@3£4§7{8[9]0}+¨"},
    {{0x0C0C},  // French (Canada)
     U"1234567890-=" "qwertyuiop^¸" "asdfghjkl;`#" "<zxcvbnm,.é" "«.",
     U"!\"/$%?&*()_+" "QWERTYUIOP^¨" "ASDFGHJKL:`|" ">ZXCVBNM'.É" "».", U"1±2@3£4¢6¬8²9³0¼-½o§^[¸];~`{#\\<}mµ«°"},
    {{0x1007, 0x100C, 0x1407},  // Swiss
     U"1234567890'^" "qwertzuiopè¨" "asdfghjkléà§" "$yxcvbnm,.-" "<.",
     U"+\"*ç%&/()=?`" "QWERTZUIOPü!" "ASDFGHJKLöä°" "£YXCVBNM;:_" ">.", U"2@3#6¬7|8¢'´^~è[¨]à{$}<\\"},
    {{0x080A, 0x100A, 0x140A, 0x180A, 0x1C0A, 0x200A, 0x240A, 0x280A, 0x2C0A, 0x300A, 0x340A, 0x380A, 0x3C0A,
      0x400A, 0x440A, 0x480A, 0x4C0A, 0x500A},  // Latin American
     U"1234567890'¿" "qwertyuiop´+" "asdfghjklñ{|" "}zxcvbnm,.-" "<.",
     U"!\"#$%&/()=?¡" "QWERTYUIOP¨*" "ASDFGHJKLÑ[°" "]ZXCVBNM;:_" ">.", U"'\\q@+~{^|¬}`"},
};
const Layout unitedStates = {
    {},
    U"1234567890-=" "qwertyuiop[]" "asdfghjkl;'`" "\\zxcvbnm,./" "\\.",
    U"!@#$%^&*()_+" "QWERTYUIOP{}" "ASDFGHJKL:\"~" "|ZXCVBNM<>?" "|.", U""};

// clang-format on

// The character in Latin-1, since the program's texts have one byte for each. 0 for blanks and for characters
// that Latin-1 lacks.
uint8_t ToByte(char32_t character) { return character > ' ' && character < 256 ? uint8_t(character) : 0; }

const Layout& FindLayout(uint16_t language) {
    for (const Layout& layout : layouts)
        if (std::ranges::count(layout.languages, language)) return layout;
    return unitedStates;
}

// The index of a key in a layout's texts, or -1.
int FindPlace(int scanCode) {
    constexpr std::pair<int, int> rows[] = {{S::n1, S::equals},
                                            {S::q, S::rightBracket},
                                            {S::a, S::grave},
                                            {S::backslash, S::slash},
                                            {S::besideLeftShift, S::besideLeftShift},
                                            {S::padPeriod, S::padPeriod}};
    int place = 0;
    for (const auto& [first, last] : rows) {
        if (scanCode >= first && scanCode <= last) return place + scanCode - first;
        place += last - first + 1;
    }
    return -1;
}

// In these layouts Caps Lock works like a held Shift key, for digits and signs too.
bool HasShiftLock(uint16_t language) {
    constexpr uint16_t germanAndFrench[] = {0x0407, 0x0C07, 0x040C, 0x140C, 0x180C};
    return std::ranges::count(germanAndFrench, language) > 0;
}

// The program's letters are those of Latin-1. A letter with another accent is written without it: "Lukasz".
// So is ÿ: its byte parts the lines of a setup's notes, and who calls a vote from what he proposes.
uint8_t WithoutAccent(uint32_t character) {
    constexpr uint32_t first = 0xFF, romanian = 0x218;
    constexpr std::string_view letters =
        "yAaAaAaCcCcCcCcDdDdEeEeEeEeEeGgGgGgGgHhHhIiIiIiIiIiJjJjKkkLlLlLlLlLlNnNnNnnNnOoOoOoOoRrRrRrSsSsSsSs"
        "TtTtTtUuUuUuUuUuUuWwYyYZzZzZzs";
    static_assert(letters.size() == 0x81);
    if (character - first < letters.size()) return uint8_t(letters[character - first]);
    return character - romanian < 4 ? uint8_t("SsTt"[character - romanian]) : 0;
}

uint8_t AskHost(uint16_t code) {
    constexpr std::pair<int, char> sameEverywhere[] = {
        {S::escape, 27},   {S::backspace, '\b'}, {S::tab, '\t'},    {S::enter, '\r'},  {S::padEnter, '\r'},
        {S::padStar, '*'}, {S::padMinus, '-'},   {S::padPlus, '+'}, {S::padSlash, '/'}};
    const int scanCode = code & TypedKey::scanCodeMask;
    for (const auto& [key, character] : sameEverywhere)
        if (key == scanCode) return uint8_t(character);
    if (scanCode == S::padPeriod) return code & TypedKey::numLock ? '.' : 0;
    if (scanCode == S::del) return 0;

    uint32_t character = platform::GetKeyCharacter(scanCode, code & TypedKey::shift, code & TypedKey::alt);
    if (character >= UINT8_MAX) character = WithoutAccent(character);
    // With Ctrl, a letter gives its control character.
    if (code & TypedKey::ctrl && !(code & TypedKey::alt))
        return std::isalpha(int(character)) ? character & 31 : 0;
    return uint8_t(character);
}

}  // namespace

bool IsLetterKey(int scanCode) {
    return (scanCode >= S::q && scanCode <= S::p) || (scanCode >= S::a && scanCode <= S::l) ||
           (scanCode >= S::z && scanCode <= S::m);
}

uint8_t GetLocalKeyCap(int scanCode) {
    const int place = FindPlace(scanCode);
    // Digits always have their usual name, even in layouts that need the Shift key for them.
    if (place < 0 || scanCode == S::padPeriod || (scanCode >= S::n1 && scanCode <= S::n0)) return 0;
    const uint32_t own = platform::GetKeyCharacter(scanCode, false, false);
    return own == unitedStates.plain[size_t(place)] ? 0 : ToByte(own);
}

uint8_t KeyboardLayoutTable::Find(uint16_t language, uint16_t code) {
    const int scanCode = code & TypedKey::scanCodeMask;
    if (scanCode == S::space) return ' ';
    constexpr int padDigits[] = {S::pad0, S::pad1, S::pad2, S::pad3, S::pad4,
                                 S::pad5, S::pad6, S::pad7, S::pad8, S::pad9};
    const int* digit = std::ranges::find(padDigits, scanCode);
    if (code & TypedKey::numLock && digit != std::end(padDigits)) return uint8_t('0' + (digit - padDigits));

    const int place = FindPlace(scanCode);
    if (language == hostLayout || place < 0) return 0;
    const Layout& layout = FindLayout(language);
    if (!(code & TypedKey::alt))
        return ToByte((code & TypedKey::shift ? layout.shifted : layout.plain)[size_t(place)]);
    for (size_t i = 0; i < layout.withAlt.size(); i += 2)
        if (layout.withAlt[i] == layout.plain[size_t(place)]) return ToByte(layout.withAlt[i + 1]);
    return 0;
}

uint8_t ConvertTypedKey(uint16_t code, KeyboardLocks locks, uint16_t language, uint16_t tableLanguage) {
    if (locks.number) code |= TypedKey::numLock;
    if (locks.caps && (HasShiftLock(language) || IsLetterKey(code & TypedKey::scanCodeMask)))
        code ^= TypedKey::shift;
    const uint8_t character = KeyboardLayoutTable::Find(tableLanguage ? tableLanguage : language, code);
    return character ? character : AskHost(code);
}
