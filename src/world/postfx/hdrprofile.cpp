#include "world/postfx/hdrprofile.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "scene/files/scenefilereader.h"

namespace {

constexpr float hour = 3600, day = 86400;  // s

struct Number {
    const char* key;
    float HDRElement::*field;
};
// The numbers of an element, in the order of the file.
constexpr Number lightNumbers[] = {{"StartET", &HDRElement::startTime},
                                   {"AdaptET", &HDRElement::adaptationTime},
                                   {"Luminance", &HDRElement::luminance},
                                   {"WhitePoint", &HDRElement::whitePoint},
                                   {"BlackPoint", &HDRElement::blackPoint},
                                   {"MiddleGray", &HDRElement::middleGrey},
                                   {"PostGamma", &HDRElement::postGamma},
                                   {"AirMassMult", &HDRElement::airMassMultiplier},
                                   {"ShadowDiffusion", &HDRElement::shadowDiffusion},
                                   {"LocalCloudIntensity", &HDRElement::localCloudIntensity},
                                   {"SunTransLum", &HDRElement::sunTransmitted},
                                   {"SunScatrLum", &HDRElement::sunScattered},
                                   {"MoonTransLum", &HDRElement::moonTransmitted},
                                   {"MoonScatrLum", &HDRElement::moonScattered}};
constexpr Number bloomNumbers[] = {{"BloomWhitePoint", &HDRElement::bloomWhitePoint},
                                   {"BloomThreshold", &HDRElement::bloomThreshold},
                                   {"BloomOffset", &HDRElement::bloomOffset}};
constexpr const char* toneMapperWords[] = {"Linear", "Reinhard", "Modified Reinhard", "Filmic"};
constexpr const char* skyTypeWords[] = {"Bright", "Medium", "Dark"};

void ReadChoice(SceneFileReader& file, std::string_view key, std::span<const char* const> words,
                int32_t& choice) {
    if (!file.FindSingleKey(key)) return;
    for (size_t i = 0; i < words.size(); ++i)
        if (TextEqualNoCase(file.Value(), words[i])) choice = int32_t(i);
}

// False when the line has one of the keys in `numbers`, but no number for it.
bool ReadNumbers(SceneFileReader& file, std::span<const Number> numbers, HDRElement& element) {
    for (const auto& [key, field] : numbers) {
        if (!file.FindSingleKey(UpperCase(key))) continue;
        const std::string text(file.Value());
        char* end = nullptr;
        element.*field = std::strtof(text.c_str(), &end);
        return end != text.c_str() && std::isfinite(element.*field);
    }
    return true;
}

// Reads an element, up to the first line without a key. None when a value cannot be used.
std::optional<HDRElement> ReadElement(SceneFileReader& file) {
    HDRElement element;
    while (file.ReadLine() == SceneFileReader::content) {
        if (file.FindSingleKey("NAME")) element.name = file.Value();
        ReadChoice(file, "SKYTYPE", skyTypeWords, element.skyType);
        if (file.FindSingleKey("USEBLOOM"))
            element.useBloom = std::strtoll(std::string(file.Value()).c_str(), nullptr, 10) != 0;
        if (!ReadNumbers(file, lightNumbers, element) || !ReadNumbers(file, bloomNumbers, element))
            return std::nullopt;
        if (element.whitePoint == 0 || element.postGamma == 0) return std::nullopt;  // both are divisors
    }
    return element;
}

void WriteChoice(std::string& text, const char* key, std::span<const char* const> words, int32_t choice) {
    if (choice >= 0 && choice < std::ssize(words)) text += FormatText("%s=%s\n", key, words[size_t(choice)]);
}

void WriteNumbers(std::string& text, std::span<const Number> numbers, const HDRElement& element) {
    for (const auto& [key, field] : numbers) text += FormatText("%s=%.4f\n", key, element.*field);
}

std::string GetNameOfFile(std::string_view path) {
    const std::string name = LowerCase(GetPathFileName(path));
    return name.substr(0, name.rfind(".hdp"));
}

}  // namespace

HDRElement HDRElement::Lerp(const HDRElement& a, const HDRElement& b, float fraction) {
    HDRElement result;
    const auto blend = [&](std::span<const Number> numbers) {
        for (const auto& [key, field] : numbers) result.*field = a.*field + (b.*field - a.*field) * fraction;
    };
    blend(lightNumbers);
    if (a.useBloom) blend(bloomNumbers);
    return result;
}

// --- the file -------------------------------------------------------------------------------------

bool HDRProfile::Load(std::string_view path, bool addAnHour, bool allowLoose) {
    elements.clear();
    hourAdded = addAnHour;
    SceneFileReader file;
    if (!file.Open(path, allowLoose)) return false;
    name = GetNameOfFile(path);
    while (file.ReadLine() != SceneFileReader::endOfFile) {
        if (file.FindSingleKey("PROFILEVERSION")) version = LowerCase(file.Value());
        if (file.FindSingleKey("PROFILENAME")) name = LowerCase(file.Value());
        ReadChoice(file, "TONEMAPPER", toneMapperWords, toneMapper);
        if (!TextEqualNoCase(file.Line(), "[Element]")) continue;
        std::optional<HDRElement> element = ReadElement(file);
        if (!element) {
            TRACE(1, "HDR profile %s is not used: line %d has no usable number", std::string(path).c_str(),
                  file.LineNumber());
            *this = {};
            return false;
        }
        if (addAnHour) element->startTime = std::fmod(element->startTime + hour, day);
        AddElement(-1, std::move(*element));
    }
    SortByStartTime();
    if (!elements.empty()) current = elements.front();
    return true;
}

HDRProfile HDRProfile::InStandardTime() const {
    HDRProfile copy = *this;
    if (!std::exchange(copy.hourAdded, false)) return copy;
    for (HDRElement& element : copy.elements)
        element.startTime += element.startTime < hour ? day - hour : -hour;
    copy.SortByStartTime();
    return copy;
}

bool HDRProfile::Save(std::string_view path) const {
    std::string text = FormatText("ProfileVersion=%s\nProfileName=%s\n", version.c_str(), name.c_str());
    WriteChoice(text, "ToneMapper", toneMapperWords, toneMapper);
    text += "\n";
    for (const HDRElement& element : elements) {
        text += "[Element]\n";
        WriteChoice(text, "SkyType", skyTypeWords, element.skyType);
        WriteNumbers(text, lightNumbers, element);
        text += FormatText("UseBloom=%d\n", element.useBloom);
        WriteNumbers(text, bloomNumbers, element);
        text += "\n";
    }
    return WriteBinaryFile(path, text);
}

// --- the elements ---------------------------------------------------------------------------------

void HDRProfile::AddElement(int index, HDRElement element) {
    const auto replaced = GetElement(index)
                              ? elements.begin() + index
                              : std::ranges::find(elements, element.startTime, &HDRElement::startTime);
    if (replaced != elements.end()) elements.erase(replaced);
    elements.push_back(std::move(element));
}

void HDRProfile::RemoveElement(const HDRElement& element) {
    if (const int index = FindElement(element); index >= 0) elements.erase(elements.begin() + index);
}

void HDRProfile::SortByStartTime() { std::ranges::stable_sort(elements, {}, &HDRElement::startTime); }

int HDRProfile::FindElement(const HDRElement& element) const {
    const auto found = std::ranges::find(elements, element);
    return found == elements.end() ? -1 : int(found - elements.begin());
}

HDRElement* HDRProfile::GetElement(int index) {
    return index >= 0 && index < std::ssize(elements) ? &elements[size_t(index)] : nullptr;
}

HDRElement* HDRProfile::GetNeighbour(const HDRElement& element, int direction) {
    const int index = FindElement(element), count = int(elements.size());
    return index < 0 ? nullptr : GetElement((index + direction + count) % count);
}

int HDRProfile::Evaluate(float timeOfDay, HDRElement& out) {
    previousIndex = nextIndex = 0;
    if (elements.empty()) {
        out = current = {};
        return 0;
    }
    const auto next =
        std::ranges::find_if(elements, [&](const HDRElement& e) { return timeOfDay <= e.startTime; });
    if (next == elements.end()) {
        previousIndex = nextIndex = int32_t(elements.size()) - 1;  // the element that "Save Current" replaces
        current = HDRElement::Lerp(elements.back(), elements.back(), 0);
    } else {
        nextIndex = int32_t(next - elements.begin());
        previousIndex = std::max(nextIndex - 1, 0);
        const HDRElement& previous = elements[size_t(previousIndex)];
        const float span = next->startTime - previous.startTime;
        current = HDRElement::Lerp(previous, *next, span > 0 ? (timeOfDay - previous.startTime) / span : 0);
    }
    current.startTime = timeOfDay;
    out = current;
    return previousIndex;
}
