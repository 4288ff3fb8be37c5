// Loads the samples that a vehicle's sound files name.
#include "content/catalogue/vehiclecatalogue.h"
#include "content/contentfile.h"
#include "foundation/folderregistry.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "multiplayer/netcomm.h"
#include "platform/system.h"
#include "sound/samplefiles.h"
#include "sound/vehicle/soundfile.h"
#include "sound/vehiclesound.h"
#include "vehicledata/upgrades/vehicleupgrades.h"

namespace {

using beepSoundSystem::beepSound;

// Reads the vehicle's own sound file, with the lines that its upgrades add. The file may lie in the vehicle's
// archives, which are closed again by now.
void ReadOwnFile(VehicleSound& sound, const VehicleSlot& slot, SampleChoice& choice) {
    const VehicleEntry* entry = GetVehicleEntry(slot.vehicleIndex);
    if (!entry) return;
    const VehicleArchives archives(entry->GetFolder());
    const std::string copy = "?|" + entry->soundFile + ".~tmp";
    const bool copied =
        entry->upgrades && entry->upgrades->WriteUpgradedSoundFile(copy, *slot.upgrades, entry->soundFile);
    ReadVehicleSoundFile(sound, copied ? copy : entry->soundFile, choice);
    DeleteMemoryFile(copy);
}

// Adds the folders of all samples. A sample's name begins with its folder below the sound folder, where it
// lies loose or in an archive.
void AddFolders(SampleFolders& folders, const SampleChoice& choice) {
    std::vector<std::string_view> names{""};
    for (const auto& side : choice.requests)
        for (const SoundRequest& request : side)
            if (const std::string_view name = StripToFolder(request.fileName);
                std::ranges::count(names, name) == 0)
                names.push_back(name);
    for (const std::string_view name : names) {
        folders.Add(FolderRegistry::Get().MakeCorePath(Folder::sounds, name));
        folders.Add(MakePath(Folder::sounds, name));
    }
}

// Engines begin anywhere in their loops: cars that idle alike would otherwise hum as one, as loud as all.
int32_t GetFlags(size_t slot) {
    if (slot == SoundSlot::lightRain || slot == SoundSlot::heavyRain) return beepSound::everywhere;
    return slot < SoundSlot::firstEffect ? beepSound::randomStart : 0;
}

// A sample that cannot be loaded keeps its slot and stays silent: the engine's rev ranges end at the first
// slot without one.
SoundPointer CreateSample(const SoundRequest& request, size_t slot, const SampleChoice& choice) {
    if (request.fileName.empty()) return nullptr;
    SoundPointer sample = soundSystem->CreateSound(
        request, SlotLoops(slot) ? beepSound::loop : beepSound::once, GetFlags(slot));
    if (!sample) return nullptr;
    sample->Load();
    sample->attenuation = choice.attenuations[size_t(GetDistanceClass(slot))];
    return sample;
}

}  // namespace

void VehicleSound::Load(bool temporary) {
    Unload();
    if (!netComm->IsServer()) LoadSounds(temporary);
    for (EngineBank& bank : banks)
        for (const EngineBank::Load load : {EngineBank::coast, EngineBank::power})
            bank.sets[load].ValidateRevRanges(bank.GetEngineSamples(load));
}

void VehicleSound::Unload() {
    for (EngineBank& bank : banks) bank.Reset();
    static_cast<VehicleSoundSettings&>(*this) = {};
    requests = {};
}

void VehicleSound::LoadSounds(bool temporary) {
    SampleChoice choice;
    ReadVehicleSoundFile(*this, MakePath(Folder::vehicles, "default.sfx"), choice);
    const bool borrows = temporary && dynMan->sessionHasSafetyCar && dynMan->GetSafetyCar().IsInUse();
    ReadOwnFile(*this, borrows ? dynMan->GetSafetyCar() : *slot, choice);
    if (!soundSystem) return;

    double start = platform::PerformanceTime();
    const auto lap = [&start] {
        const double before = std::exchange(start, platform::PerformanceTime());
        return start - before;
    };
    {
        SampleFolders folders;
        if (!temporary) AddFolders(folders, choice);
        TRACE(1, "adding mas files = %.3f", lap());
        for (const Side side : {insideSet, outsideSet})
            for (size_t i = 0; i < SoundSlot::count; ++i)
                banks[side].samples[i] = CreateSample(choice.requests[side][i], i, choice);
        if (const SoundPointer& catching = banks[insideSet].samples[SoundSlot::engineStarting])
            engineStartLength = catching->duration;
        TRACE(1, "creating sounds = %.3f", lap());
    }
    TRACE(1, "deleting mas files = %.3f", lap());
}
