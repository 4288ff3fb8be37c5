// How the picture is exposed over the day: an ".hdp" file, whose elements each hold for a time of day.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

struct HDRElement {
    enum SkyType : int32_t { bright, medium, dark };

    std::string name;
    int32_t skyType = bright;
    float startTime = 0;           // s of the day
    float adaptationTime = 0.35f;  // s
    float luminance = 0, whitePoint = 6, blackPoint = 0, middleGrey = 1.03f, postGamma = 1.8f;
    float shadowDiffusion = -0.2f, localCloudIntensity = 0.25f;
    float sunTransmitted = 3, sunScattered = 1.8f, moonTransmitted = 3, moonScattered = 1.8f;
    float airMassMultiplier = 1;
    bool useBloom = false;
    float bloomWhitePoint = 2, bloomThreshold = 0.5f, bloomOffset = 0;

    // Blends the numbers alone, and those of the bloom only when `a` uses it.
    [[nodiscard]] static HDRElement Lerp(const HDRElement& a, const HDRElement& b, float fraction);
    friend bool operator==(const HDRElement&, const HDRElement&) = default;
};

class HDRProfile {
  public:
    enum ToneMapper : int32_t { linear, reinhard, modifiedReinhard, filmic };

    static constexpr const char* usedVersion = "1.01";  // profiles of other versions are not used

    std::string version = "v1.00", name = "clear";
    int32_t toneMapper = modifiedReinhard;
    std::vector<HDRElement> elements;  // sorted by start time
    HDRElement current;
    int32_t previousIndex = -1, nextIndex = -1;

    // False for a missing file, and for a damaged one, which the trace log names. The profile then has no
    // elements.
    [[nodiscard]] bool Load(std::string_view path, bool addAnHour, bool allowLoose);
    [[nodiscard]] bool Save(std::string_view path) const;  // without the elements' names
    [[nodiscard]] HDRProfile InStandardTime() const;       // without the hour that loading has added

    // Replaces the element at the index, or else one with the same start time. The caller sorts.
    void AddElement(int index, HDRElement element);
    void RemoveElement(const HDRElement& element);
    void SortByStartTime();
    [[nodiscard]] int FindElement(const HDRElement& element) const;  // -1 for none
    [[nodiscard]] HDRElement* GetElement(int index);
    // The neighbours of an element; after the last one comes the first. Null for an element of another
    // profile.
    [[nodiscard]] HDRElement* PreviousOf(const HDRElement& element) { return GetNeighbour(element, -1); }
    [[nodiscard]] HDRElement* NextOf(const HDRElement& element) { return GetNeighbour(element, 1); }

    // Blends the two elements around that time; before the first and after the last one there is no blending
    // across midnight. Returns the index of the earlier one.
    int Evaluate(float timeOfDay, HDRElement& out);

  private:
    HDRElement* GetNeighbour(const HDRElement& element, int direction);

    bool hourAdded = false;
};
