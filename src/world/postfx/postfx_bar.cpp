// The tool bar of the post-processing: its switches, and the elements of the current profile.
#include <cmath>

#include "devtools/editormenu.h"
#include "foundation/text.h"
#include "hud/editormessages.h"
#include "platform/filechooser.h"
#include "render/polygon.h"
#include "render/renderdevice.h"
#include "world/postfx/postfx.h"
#include "world/sky/skyrenderer.h"
#include "world/sky/weathergfx.h"

using platform::BarVariable;
using platform::ToolBar;

namespace {

// Creating, finding and deleting the bar all go by this name. The definition strings below spell
// it out again, so a change here must be made there too.
constexpr std::string_view barName = "PostFX";

// One adjustable number of an element. It holds a pointer to member instead of an address, so a
// constant table can serve whichever `HDRElement` is passed to `AddNumbers`.
struct NumberEntry {
    const char* name;
    float HDRElement::*field;
    float minimum, maximum;
};
// The lower limit of the white point also bounds what the shader gets: `PrepareToneMap` sends 1 /
// (0.01 * 0.01) = 10000 at most for a value set here.
constexpr NumberEntry lightEntries[] = {
    {"Adapt Time", &HDRElement::adaptationTime, 0, 10},
    {"White Point", &HDRElement::whitePoint, 0.01f, 10},  // never 0: a divisor
    {"Black Point", &HDRElement::blackPoint, -10, 10},
    {"Auto Exposure", &HDRElement::middleGrey, 0, 10},
    {"Post Gamma", &HDRElement::postGamma, 0.01f, 10},  // never 0: a divisor
    {"Sky T Lum", &HDRElement::sunTransmitted, 0, 100},
    {"Sky S Lum", &HDRElement::sunScattered, 0, 100},
    {"Air Mass", &HDRElement::airMassMultiplier, 0, 100},
    {"Shadow Diffusion", &HDRElement::shadowDiffusion, 0, 10},
    {"Local Cloud I", &HDRElement::localCloudIntensity, 0, 10}};
constexpr NumberEntry bloomEntries[] = {{"Bloom White", &HDRElement::bloomWhitePoint, 0, 100},
                                        {"Bloom Thresh", &HDRElement::bloomThreshold, 0, 100},
                                        {"Bloom Offset", &HDRElement::bloomOffset, 0, 100}};

void AddNumbers(ToolBar& bar, std::span<const NumberEntry> numbers, HDRElement& values, const char* group) {
    for (const auto& [name, field, minimum, maximum] : numbers)
        bar.AddVariable(name, BarVariable::Of(values.*field),
                        FormatText(" min=%g max=%g step=0.01 group=%s ", minimum, maximum, group));
}

// `BuildChain` removes all layers when a shader is missing, so a count above 0 means a complete
// chain. One that is switched off still counts as built, since `UseChains` only hides its layers.
bool IsBuilt(const Polygon* chain) { return chain && chain->GetLayerCount() > 0; }
// Null without weather graphics or without a sky. The callbacks of the bar ask anew on each call
// and don't keep the pointer, as the sky may be gone by then.
SkyRenderer* GetSky() { return weatherGfx ? weatherGfx->sky.get() : nullptr; }

// The present name goes in as the suggestion and is replaced only when the user chooses a file, so
// a cancelled dialog leaves it as it was.
bool ChooseProfileFile(bool toSave, std::string& fileName) {
    const auto chosen = platform::ChooseFile({toSave, "HDR Profiles (*.hdp)", "hdp", fileName});
    if (chosen) fileName = *chosen;
    return chosen.has_value();
}

}  // namespace

// --- the bar --------------------------------------------------------------------------------------

void PostFX::CreateBar() {
    const auto [x, y] = puppetMaster->FindFreeBarPosition(290, 250);
    ToolBar* const bar = platform::NewToolBar(barName);
    if (!bar) return;
    platform::DefineToolBar(
        FormatText(" PostFX position='%d %d' size='290 580' valueswidth=120 fontsize=2 refresh=0.1", x, y));
    // Each chain gets its entries only if it was built; a switch for a chain without layers would
    // have nothing to show or hide.
    if (IsBuilt(renderDevice->hdQuad)) {
        AddProfileEntries(*bar);
        AddElementEntries(*bar);
    }
    if (IsBuilt(renderDevice->alternateQuad)) {
        bar->AddSeparator("", " group=PostFX ");
        // The switch goes through `UseChains` and doesn't write `enabled` directly, because the
        // layers and the target of the tone mapping must change along with it.
        bar->AddVariable(
            "Use PostFX",
            BarVariable::With<bool>([this] { return enabled; }, [this](bool on) { UseChains(hdr, on); }),
            " group=PostFX ");
    }
}

void PostFX::DeleteBar() { platform::DeleteToolBar(barName); }

bool PostFX::IsBarOpen() const { return platform::FindToolBar(barName) != nullptr; }

void PostFX::AddProfileEntries(ToolBar& bar) {
    constexpr const char* group = " group=HDR ";
    // These numbers land in `toneMapper`, which picks a row of `curves` in `PrepareToneMap`. The
    // order here and there must stay the same.
    platform::DefineBarChoices("ToneMap Algorithm",
                               {{0, "Linear"}, {1, "Reinhard"}, {2, "Modified Reinhard"}, {3, "Filmic"}});
    bar.AddVariable(
        "Use HDR",
        BarVariable::With<bool>([this] { return hdr; }, [this](bool on) { UseChains(on, enabled); }), group);
    bar.AddSeparator("", group);
    bar.AddVariable("Filename", BarVariable::Of(fileName), group);
    bar.AddButton(
        "Load Profile", [this] { LoadChosenProfile(); }, group);
    bar.AddButton(
        "Save Profile", [this] { SaveCurrentProfile(); }, group);
    bar.AddVariable("Run Profile", BarVariable::Of(runProfile), group);
    bar.AddVariable("Tone Mapper", BarVariable::Of(toneMapper).From("ToneMap Algorithm"), group);
    bar.AddSeparator("", group);
    // Passed as const, because the index is to be moved only by the methods that keep it in step
    // with `current`.
    bar.AddVariable("Current", BarVariable::Of(std::as_const(elementIndex)), group);
    // It starts as read-only; `RefreshBar` unlocks it as soon as `elementIndex` is 0 or more.
    bar.AddButton(
        "Save Current", [this] { StoreCurrent(elementIndex); }, " group='HDR' readonly=true ");
    // The -1 stands for no element to replace, so `current` is stored as an additional one.
    bar.AddButton(
        "Add Element", [this] { StoreCurrent(-1); }, group);
    bar.AddButton(
        "Delete Element", [this] { DeleteElement(); }, group);
    bar.AddButton(" ", {}, " group='HDR' label='' ");
    bar.AddButton(
        "Prev Element", [this] { StepElement(false); }, group);
    bar.AddButton(
        "Next Element", [this] { StepElement(true); }, group);
    bar.AddSeparator("", group);
}

void PostFX::AddElementEntries(ToolBar& bar) {
    platform::DefineBarChoices("Sky Type", {{0, "Bright"}, {1, "Medium"}, {2, "Dark"}});
    // In minutes: 1440 is 24 * 60, so the sky can be shifted by a whole day either way. Without a
    // sky it reads 0 and ignores what is entered.
    bar.AddVariable("Start Time",
                    BarVariable::With<int32_t>([] { return GetSky() ? GetSky()->timeOffset : 0; },
                                               [](int32_t minutes) {
                                                   if (GetSky()) GetSky()->timeOffset = minutes;
                                               }),
                    "min=-1440 max=1440 step=1 group=HDRProfile ");
    bar.AddVariable("Sky Type", BarVariable::Of(current.skyType).From("Sky Type"), " group=HDRProfile ");
    AddNumbers(bar, lightEntries, current, "HDRProfile");
    bar.AddVariable("Show HDR Maps", BarVariable::Of(showHdrMaps), " group=HDRProfile ");
    // Puts the group inside the HDR group. It comes after the entries that create the group, as
    // does the same step for the bloom below.
    platform::DefineToolBar(" PostFX/HDRProfile group=HDR ");
    bar.AddVariable("Use Bloom",
                    BarVariable::With<bool>([] { return weatherGfx && weatherGfx->IsBloomOn(); }, UseBloom),
                    " group=Bloom ");
    AddNumbers(bar, bloomEntries, current, "Bloom");
    platform::DefineToolBar(" PostFX/Bloom group=HDRProfile ");
}

// `Update` calls this for each frame, whether there is a bar or not. The bar is looked up by name
// each time, so no pointer can outlive it.
void PostFX::RefreshBar() const {
    ToolBar* const bar = platform::FindToolBar(barName);
    if (!bar) return;
    if (GetSky()) bar->Define("Start Time", GetSky()->GetTimeLabel());
    bar->Define("Save Current", elementIndex < 0 ? "readonly=true" : "readonly=false");
    for (const char* entry : {"White Point", "Black Point", "Auto Exposure"})
        bar->Define(entry, toneMapper == HDRProfile::modifiedReinhard ? "show" : "hide");
}

// --- the profile ----------------------------------------------------------------------------------

HDRProfile* PostFX::GetProfile() {
    // Null while there are no profiles. The result points into the vector, so it must be fetched
    // again after a profile is added.
    return profileIndex < profiles.size() ? &profiles[profileIndex] : nullptr;
}

void PostFX::LoadChosenProfile() {
    if (!ChooseProfileFile(false, fileName)) return;
    // Reads into a local profile first, so a file that can't be read leaves the current one
    // untouched.
    HDRProfile loaded;
    if (!loaded.Load(fileName, daylightSaving, true)) return ShowEditorMessage("Could not read " + fileName);
    // Without a current profile a new one is appended. The index must be taken before the vector
    // grows: with an empty list it becomes 0, which then is the new entry.
    if (!GetProfile()) profileIndex = profiles.size(), profiles.emplace_back();
    *GetProfile() = std::move(loaded);
    // The new profile may have fewer elements than the old one, so an index that it doesn't have
    // falls back to the first.
    if (!GetProfile()->GetElement(elementIndex)) elementIndex = 0;
}

void PostFX::SaveCurrentProfile() {
    if (!GetProfile() || !ChooseProfileFile(true, fileName)) return;
    // Works on a copy: the file gets standard time, while the profile in memory stays on the clock
    // that it was loaded for.
    HDRProfile profile = GetProfile()->InStandardTime();
    profile.version = HDRProfile::usedVersion;  // it may have been loaded from an older file
    const bool saved = profile.Save(fileName);
    ShowEditorMessage((saved ? "Saved HDR profile to " : "Could not write ") + fileName);
}

void PostFX::StoreCurrent(int32_t replacedIndex) {
    HDRProfile* const profile = GetProfile();
    if (!profile) return;
    profile->AddElement(replacedIndex, current);
    // Sorting can move the stored element. Storing a changed start time over element 2 may leave
    // it at 0, so the index is found again by value.
    profile->SortByStartTime();
    elementIndex = profile->FindElement(current);
}

void PostFX::DeleteElement() {
    HDRProfile* const profile = GetProfile();
    const HDRElement* const element = profile ? profile->GetElement(elementIndex) : nullptr;
    if (!element) return;
    // The neighbour is copied before the removal, because both it and `element` belong to the
    // profile that is about to change. Neither may be used after `RemoveElement`.
    current = *profile->PreviousOf(*element);
    profile->RemoveElement(*element);
    elementIndex = profile->FindElement(current);
}

void PostFX::StepElement(bool forward) {
    HDRProfile* const profile = GetProfile();
    const HDRElement* const element = profile ? profile->GetElement(elementIndex) : nullptr;
    if (!element) return;
    const HDRElement& neighbour = *(forward ? profile->NextOf(*element) : profile->PreviousOf(*element));
    // The neighbour can equal what is already set. Then the sky isn't made to compute its light
    // for nothing.
    if (neighbour == current) return;
    current = neighbour;
    elementIndex = profile->FindElement(current);
    reapply = skyChanged = true;
}
