#include "screens/settings/screenmode.h"

#include <algorithm>
#include <numeric>

#include "foundation/text.h"
#include "game/settings/config.h"
#include "render/systeminfo.h"
#include "render/videodriver.h"
#include "screens/frontend.h"
#include "screens/gamemessage.h"
#include "ui/menuresult.h"
#include "world/vidman.h"

namespace {

constexpr uint64_t megabyte = 1 << 20;

int32_t GetChoiceOf(WidgetType type, int32_t withoutWidget) {
    const auto* box = GetUniqueWidget<Options_SpinBoxConfigVideo>(type);
    return box ? box->GetChoice() : withoutWidget;
}

bool IsBoxChecked(WidgetType type, bool withoutWidget) {
    const auto* box = GetUniqueWidget<Options_CheckBox>(type);
    return box ? box->IsChecked() : withoutWidget;
}

template <class List>
void RebuildList(WidgetType type) {
    if (auto* list = GetUniqueWidget<List>(type)) list->Rebuild();
}

bool HasCustomSize() { return config->CustomVidRes.width > 0 && config->CustomVidRes.height > 0; }

// The configured mode, or the one of the window's own size where it has one.
const VideoMode* GetModeInUse() {
    const VideoDriver* driver = videoDrivers.GetDriver(config->VideoDriver);
    if (!driver) return nullptr;
    if (!config->WindowedMode || !HasCustomSize()) return driver->GetMode(config->VideoMode);
    const auto [width, height] = config->CustomVidRes;
    const VideoMode* configured = driver->GetMode(config->VideoMode);
    if (configured && configured->width == width && configured->height == height) return configured;
    return driver->GetMode(driver->FindMode(width, height, vidMan->pixelFormat, 0));
}

bool IsSameResolution(const VideoMode& mode, const VideoMode* other) {
    return other && mode.width == other->width && mode.height == other->height &&
           mode.pixelFormat == other->pixelFormat;
}

// Null on a machine without a screen.
VideoDriver* GetChosenDriver() {
    return videoDrivers.GetDriver(GetChoiceOf(APP_Unique_SpinBox_Config_Video_Driver, config->VideoDriver));
}
// Null on a machine without a screen.
const VideoMode* GetChosenResolution() {
    const auto* box = GetUniqueWidget<Options_SpinBoxConfigVideo>(APP_Unique_SpinBox_Config_Video_Resolution);
    const VideoDriver* driver = GetChosenDriver();
    return box && driver ? driver->GetMode(box->GetChoice()) : GetModeInUse();
}

std::optional<float> GetChosenAspect() {
    const VideoMode* mode = GetChosenResolution();
    return mode ? std::optional(float(mode->width) / float(mode->height)) : std::nullopt;
}

}  // namespace

// --- spin boxes -----------------------------------------------------------------------------------

Options_SpinBoxConfigVideo::Options_SpinBoxConfigVideo(std::initializer_list<std::string_view> texts,
                                                       int32_t chosen) {
    for (int32_t code = 0; const std::string_view label : texts)
        AddChoice(label, code, code == chosen), ++code;
}

void Options_SpinBoxConfigVideo::ClearChoices() {
    strings.clear(), codes.clear();
    index = 0;
}

void Options_SpinBoxConfigVideo::AddChoice(std::string_view label, int32_t code, bool chosen) {
    if (chosen) index = int32_t(codes.size());
    AddString(label);
    codes.push_back(code);
}

void Options_SpinBoxConfigVideo::Step(bool up) {
    const int32_t next = index + (up ? 1 : -1);
    if (next < 0 || next >= int32_t(codes.size())) return;
    index = next;
    OnChoiceChanged();
}

Options_SpinBoxConfigVideoDriver::Options_SpinBoxConfigVideoDriver() {
    for (int32_t n = 0; n < videoDrivers.Count(); ++n)
        AddChoice(videoDrivers.GetDriver(n)->name, n, n == config->VideoDriver);
}

void Options_SpinBoxConfigVideoDriver::OnChoiceChanged() {
    RebuildList<Options_SpinBoxConfigVideoResolution>(APP_Unique_SpinBox_Config_Video_Resolution);
    RebuildList<Options_SpinBoxConfigVideoRefresh>(APP_Unique_SpinBox_Config_Video_Refresh);
    RebuildList<Options_SpinBoxConfigVideoFSAA>(APP_Unique_SpinBox_Config_Video_FSAA);
    for (const WidgetType type : {APP_Unique_Text_Config_GPU_Desc, APP_Unique_Text_Config_Video_Driver_Desc})
        if (Options_BaseGizmo* description = GetUniqueWidget(type)) description->Initialize();
}

namespace {

// A window may have any size, and many displays tell of no mode but their own.
void AddWindowSizes(VideoDriver& driver) {
    constexpr std::pair<int, int> usual[] = {{1280, 720}, {1600, 900}, {1920, 1080}, {2560, 1440}};
    const std::optional<DesktopMode> desktop = GetDesktopMode();
    if (!desktop) return;
    const auto has = [&](int width, int height) {
        for (int n = 0; n < driver.GetModeCount(); ++n)
            if (driver.GetMode(n)->width == width && driver.GetMode(n)->height == height) return true;
        return false;
    };
    for (const auto& [width, height] : usual)
        if (width < desktop->width && height < desktop->height && !has(width, height))
            driver.AddMode(width, height, desktop->pixelFormat, 0);
}

}  // namespace

void Options_SpinBoxConfigVideoResolution::Rebuild() {
    constexpr int firstDeepFormat = 7;
    ClearChoices();
    VideoDriver* driver = GetChosenDriver();
    if (!driver) return;
    AddWindowSizes(*driver);
    std::vector<int32_t> bySize(size_t(driver->GetModeCount()));
    std::iota(bySize.begin(), bySize.end(), 0);
    std::ranges::stable_sort(bySize, {}, [&](int32_t n) {
        return std::pair(driver->GetMode(n)->width, driver->GetMode(n)->height);
    });
    for (const int32_t n : bySize) {
        const VideoMode& mode = *driver->GetMode(n);
        const std::string label = FormatText("%-4d x %-4d %d bit", mode.width, mode.height,
                                             mode.pixelFormat < firstDeepFormat ? 16 : 32);
        if (std::ranges::count(strings, label) == 0)
            AddChoice(label, n, IsSameResolution(mode, GetModeInUse()));
    }
}

void Options_SpinBoxConfigVideoResolution::OnChoiceChanged() {
    RebuildList<Options_SpinBoxConfigVideoRefresh>(APP_Unique_SpinBox_Config_Video_Refresh);
}

void Options_SpinBoxConfigVideoRefresh::Rebuild() {
    ClearChoices();
    const VideoDriver* driver = GetChosenDriver();
    const VideoMode* mode = GetChosenResolution();
    if (!driver || !mode) return;
    if (IsSameResolution(*mode, GetModeInUse())) mode = GetModeInUse();
    // A window takes the desktop's rate, which its mode does not tell.
    for (const int rate : driver->GetRefreshRates(mode->width, mode->height, mode->pixelFormat))
        AddChoice(rate == 0 ? "Default" : FormatText("%d Hz", rate), rate, rate == mode->refresh);
}

void Options_SpinBoxConfigVideoFSAA::Rebuild() {
    constexpr int32_t firstLevel = 32, levels = 8, mostSamples = 16;
    const VideoDriver* driver = GetChosenDriver();
    const auto offer = [&](const std::string& label, int32_t code) {
        if (driver && (driver->multisampling & Config::GetMultisampleFlags(code)))
            AddChoice(label, code, code == config->FSAA);
    };
    ClearChoices();
    AddChoice("None", 0, true);
    for (int32_t level = 0; level < levels; ++level)
        offer(FormatText("Level %d", level + 1), firstLevel + level);
    for (int32_t samples = 2; samples <= mostSamples; ++samples)
        offer(FormatText("%dx MultiSample", samples), samples);
}

void Options_SpinBoxConfigVideoBloom::Update() {
    SetDisabled(true);
    Options_SpinBox::Update();
}

// --- check boxes ----------------------------------------------------------------------------------

void Options_CheckBoxConfigVideoWidescreenUI::UpdateCheckBox() {
    constexpr float wide = 1.34f;
    SetDisabled(GetChosenAspect().value_or(wide) < wide);
    if (disabled) SetChecked(true);
    SetState(checkState);
}

void Options_CheckBoxConfigVideoMultiView::UpdateCheckBox() {
    constexpr float threeScreens = 3.75f, tolerance = 0.05f;
    SetDisabled(GetChosenAspect().value_or(0) + tolerance < threeScreens);
    SetState(disabled ? disabledState : checkState);
}

// --- applying -------------------------------------------------------------------------------------

namespace {

struct VideoChoice {
    int32_t driver = 0;
    const VideoMode* mode = nullptr;
    int32_t fsaa = 0, sync = 0;
    bool windowed = false, fxaa = false, hdr = false, widescreen = false, multiView = false;

    bool operator==(const VideoChoice&) const = default;
};

VideoChoice GetConfiguredChoice() {
    return {config->VideoDriver,   GetModeInUse(),       config->FSAA,
            config->VSync,         config->WindowedMode, config->UsePostFX,
            config->UseHDRProcess, config->WidescreenUI, config->SubViews != 0};
}

bool IsOfTheDisplay(const VideoMode& mode) { return mode.flags & 1; }

// A window may have a size that fills no screen. When the whole screen is to be filled, such a size gives way
// to the desktop's.
const VideoMode* FindChosenMode(const VideoDriver& driver, const VideoMode& resolution, bool windowed) {
    const int32_t rate = GetChoiceOf(APP_Unique_SpinBox_Config_Video_Refresh, 0);
    const VideoMode* mode =
        driver.GetMode(driver.FindMode(resolution.width, resolution.height, resolution.pixelFormat, rate));
    if (windowed || IsOfTheDisplay(*mode)) return mode;
    const DesktopMode desktop = GetDesktopMode().value_or(DesktopMode{});
    return driver.GetMode(driver.FindMode(desktop.width, desktop.height, desktop.pixelFormat, 0));
}

std::optional<VideoChoice> CollectChoice() {
    for (const WidgetType type :
         {APP_Unique_SpinBox_Config_Video_Driver, APP_Unique_SpinBox_Config_Video_Resolution,
          APP_Unique_SpinBox_Config_Video_Refresh, APP_Unique_SpinBox_Config_Video_FSAA})
        if (!GetUniqueWidget(type)) return std::nullopt;
    const VideoDriver* driver = GetChosenDriver();
    const VideoMode* resolution = GetChosenResolution();
    if (!driver || !resolution) return std::nullopt;

    VideoChoice choice = GetConfiguredChoice();
    choice.driver = GetChoiceOf(APP_Unique_SpinBox_Config_Video_Driver, 0);
    choice.fsaa = GetChoiceOf(APP_Unique_SpinBox_Config_Video_FSAA, 0);
    choice.sync = GetChoiceOf(APP_Unique_SpinBox_Config_Video_Sync, 0);
    choice.fxaa = GetChoiceOf(APP_Unique_SpinBox_Config_Video_FXAA, 0) != 0;
    choice.hdr = GetChoiceOf(APP_Unique_SpinBox_Config_Video_HDR, 0) != 0;
    choice.windowed = IsBoxChecked(APP_Unique_CheckBox_Config_Video_Windowed, choice.windowed);
    choice.widescreen = IsBoxChecked(APP_Unique_CheckBox_Config_Video_WidescreenUI, choice.widescreen);
    choice.multiView = IsBoxChecked(APP_Unique_CheckBox_Config_Video_MultiView, choice.multiView);
    choice.mode = FindChosenMode(*driver, *resolution, choice.windowed);
    return choice;
}

void Configure(const VideoChoice& choice) {
    constexpr int32_t threeViews = 2;
    // Who merely switches to a window gets it back as it was.
    const bool keepsSize = !config->WindowedMode && choice.mode == GetModeInUse();
    config->VideoDriver = choice.driver;
    config->VideoMode = choice.mode->number, config->VideoRefresh = choice.mode->refresh;
    config->VideoModeRes = {choice.mode->width, choice.mode->height};
    // Writes the window's size when an older one is set, which would outweigh the chosen mode, and when the
    // mode is not one of the display's, since the next start would not know it.
    if (choice.windowed && !keepsSize && (HasCustomSize() || !IsOfTheDisplay(*choice.mode)))
        config->CustomVidRes = {choice.mode->width, choice.mode->height};
    config->WindowedMode = choice.windowed;
    config->FSAA = choice.fsaa, config->VSync = choice.sync;
    config->UsePostFX = choice.fxaa, config->UseHDRProcess = choice.hdr;
    config->WidescreenUI = choice.widescreen;
    config->SubViews = choice.multiView ? threeViews : 0;
}

}  // namespace

int Options_ButtonConfigApplyChanges::OnClick() {
    const VideoChoice old = GetConfiguredChoice();
    const std::optional<VideoChoice> choice = CollectChoice();
    if (!choice || choice == old) return handled;
    if (choice->driver != old.driver || choice->hdr != old.hdr) vidMan->shaderPurgePending = true;
    Configure(*choice);
    if (!config->Write()) {
        if (old.mode) Configure(old);
        ShowGameMessage(TranslateText("Config.ini cannot be written"), false);
        return refused;
    }
    menuResult = MenuResult::reloadUI;
    return handled;
}

// --- descriptions ---------------------------------------------------------------------------------

namespace {

std::string DescribeProcessor() {
    constexpr uint64_t granularity = 4, gigabyte = 1024;  // MB
    const uint64_t memory = (systemInfo.totalMemory / megabyte + granularity) / granularity * granularity;
    return systemInfo.processor + "  " +
           (memory > gigabyte ? FormatText("%d GB", int(memory / gigabyte))
                              : FormatText("%d MB", int(memory)));
}

}  // namespace

void Options_TextConfigDesc::Initialize() {
    const VideoDriver* driver = GetChosenDriver();
    if (type == APP_Unique_Text_Config_CPU_Desc) {
        SetText(DescribeProcessor());
    } else if (type == APP_Unique_Text_Config_OS_Desc) {
        SetText(config->GetOSVersionString());
    } else if (type == APP_Unique_Text_Config_DirectX_Desc) {
        SetText(config->directXVersion);
    } else if (!driver) {
        SetText("");
    } else if (type == APP_Unique_Text_Config_GPU_Desc) {
        config->VideoRAM = int32_t((driver->sharedMemory + driver->textureMemory + megabyte / 2) / megabyte);
        SetText(FormatText("%s %d MB", driver->name.c_str(), config->VideoRAM));
    } else {
        SetText(FormatText("Video Driver v%s", driver->GetVersionString().c_str()));
    }
}
