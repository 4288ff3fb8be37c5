#include "support/baremenus.h"

#include <cstring>

#include "input/devices/keyboardlayout.h"
#include "render/drawingdevice.h"
#include "ui/drawing/drawing.h"
#include "ui/script/oscreader.h"

namespace {

constexpr int screenWidth = 320, screenHeight = 180;

std::string EncodeTga(int width, int height, const std::function<uint32_t(int x, int y)>& paint) {
    constexpr char trueColour = 2, bits = 32, topDownWithAlpha = 0x28;
    std::string file{0, 0, trueColour, 0, 0, 0, 0, 0, 0, 0, 0, 0};
    file += {char(width), char(width >> 8), char(height), char(height >> 8), bits, topDownWithAlpha};
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            for (const int shift : {0, 8, 16, 24}) file += char(paint(x, y) >> shift);
    return file;
}

// A font's picture: cells of 16 x 16 with a grid around them. A letter shows the bits of its code as bars.
std::string MakeMonoFont() {
    constexpr int cell = 16, width = 16 * cell + 1, height = 14 * cell + 1, advance = 8;
    constexpr uint32_t grid = 0xFF0000FF, tick = 0xFFFF0000, background = 0;
    return EncodeTga(width, height, [](int x, int y) {
        const int code = ' ' + y / cell * 16 + x / cell, column = x % cell, row = y % cell;
        if (column == 0 || row == 0) return grid;
        if ((row == 1 && column == advance + 1) || (x == width - 3 && y == height - 2)) return tick;
        const bool inked = code != ' ' && column < advance - 1 && row >= 4 && row < 12;
        return inked && (column == 1 || code >> (row - 4) & 1) ? opaqueWhite : background;
    });
}

}  // namespace

class BareMenus::Host : public MenuHost {
  public:
    explicit Host(BareMenus& user) : menus(user) {}

    float GetFrameTime() const override { return menus.TakeFrameTime(); }
    MenuMouse ReadMouse() override {
        const MenuMouse state = menus.mouse;
        menus.mouse.wheel = 0;
        return state;
    }
    void SetCursorShape(int) override {}
    void TakeKeys() { keys = std::exchange(menus.pendingKeys, {}); }
    void TakeFrameInput() override {
        if (menus.beforeOwnInput) menus.beforeOwnInput();
        TakeKeys();
    }
    KeyCodes GetMenuKeys() const override { return textEntry ? KeyCodes() : keys; }
    KeyCodes GetTextKeys() const override { return textEntry ? keys : KeyCodes(); }
    bool IsTextEntry() const override { return textEntry; }
    void SetTextEntry(bool on) override { textEntry = on; }
    bool IsKeyDown(int scanCode) const override { return menus.heldKeys.contains(scanCode); }
    bool WasKeyPressed(int) const override { return !menus.keysAreHeld; }
    char ScanCodeToChar(uint16_t code) const override {
        constexpr uint16_t american = 0x0409;
        return char(ConvertTypedKey(code, {}, american, american));
    }

    void WaitMenuFrame() override {}
    void ShowMessageBox(std::string_view caption, std::string_view text) override {
        menus.messageBoxes.push_back(std::string(caption).append(": ").append(text));
    }
    [[noreturn]] void EndWithError() override { throw ProgramEnded(); }

    std::string GetUIFolder() const override { return menus.Folder().Path(); }
    std::string GetOptionsFolder() const override { return GetUIFolder(); }
    std::string GetLogFolder() const override { return GetUIFolder(); }

  private:
    BareMenus& menus;
    std::vector<uint16_t> keys;
    bool textEntry = false;
};

class BareMenus::TestScreens : public Options_Screens {
  public:
    explicit TestScreens(BareMenus& user) : Options_Screens(*user.host), menus(user) {
        optionsScreens = this;
    }
    ~TestScreens() override {
        Shutdown();
        optionsScreens = nullptr;
    }

    std::string GetScriptPath() override { return host.GetUIFolder() + "ui.osc"; }
    std::string GetDictionaryPath() override { return host.GetUIFolder() + "ui.dic"; }
    GizmoPointer CreateGizmo(std::string_view typeName) override {
        const auto found = menus.types.find(std::string(typeName));
        return found == menus.types.end() ? nullptr : found->second();
    }
    int RunCode(std::string_view command, Options_BaseGizmo&) override {
        menus.commands.emplace_back(command);
        return 0;
    }

  private:
    BareMenus& menus;
};

BareMenus::BareMenus() : device(std::make_unique<DrawingDevice>()), host(std::make_unique<Host>(*this)) {
    SetMenuViewport(FlatRect{0, 0, screenWidth, screenHeight});
    AddPicture("back.tga", screenWidth, screenHeight, 0xFF203040);
    for (const char* name : {"Mono.tga", "FTIM14BLKOUTLINED.TGA"}) Folder().Write(name, MakeMonoFont());
}

BareMenus::~BareMenus() {
    screens.reset();
    SetMenuViewport(std::nullopt);
    menuResult = MenuResult::none;
    menuStartOptions = {};
}

const TempFolder& BareMenus::Folder() const { return device->folder; }

void BareMenus::AddPicture(std::string_view name, int width, int height, uint32_t argb) const {
    Folder().Write(name, EncodeTga(width, height, [=](int, int) { return argb; }));
}

void BareMenus::WriteScript(std::string_view path, std::string_view script) const {
    std::string text(script);
    for (const auto& [separator, lines] : {std::pair(" { ", "\n{\n"), {" ; ", "\n"}})
        for (size_t at = 0; (at = text.find(separator, at)) != std::string::npos;)
            text.replace(at, std::strlen(separator), lines);
    Folder().Write(path, text);
}

std::string BareMenus::ReadErrors() const { return Folder().Read("osc.err"); }

bool BareMenus::Read() {
    screens.reset();
    menuResult = MenuResult::none;
    screens = std::make_unique<TestScreens>(*this);
    const bool read = screens->reader->ReadOSC();
    Frame();
    return read;
}

bool BareMenus::Read(std::string_view script) {
    WriteScript("ui.osc", script);
    return Read();
}

bool BareMenus::ReadPage(std::string_view widgets, std::string_view definitions) {
    return Read(FormatText(
        "Screen_Rez_X=%d\nScreen_Rez_Y=%d\n%s\n"
        "LAYER=NORMAL { PAGE=X { NAME=MAIN ; SURFACE=back.tga\n%s\n}\n}\n"
        "SYSTEMFONT=Mono\nDOPAGE=MAIN\n",
        screenWidth, screenHeight, std::string(definitions).c_str(), std::string(widgets).c_str()));
}

Options_Screens& BareMenus::Screens() const { return *screens; }

// A menu result that a widget has set stays, so that the test can see it. Until the test resets it, frames
// enter and draw no page.
void BareMenus::Frame() {
    if (menuResult == MenuResult::none) menuResult = MenuResult::stay;
    host->TakeKeys();
    screens->ProcessInput();
    screens->Draw();
    if (menuResult == MenuResult::stay) menuResult = MenuResult::none;
}

void BareMenus::RepeatKey(uint16_t code) {
    keysAreHeld = true;
    Key(code);
    keysAreHeld = false;
}

platform::ImageRef BareMenus::TakePicture() {
    return device->DrawFrame(fullAlpha, [&] { Frame(); });
}
