// The sky of a place and a time: where sun and moon stand, how the air shines in every direction, and what
// light falls on the ground. It draws nothing itself.
//
// Directions are unit vectors with x to the east, y up and z to the north. Colours are as a screen shows them
// unless they are called light.
#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/vector.h"

namespace platform {

struct LocalTime {
    int32_t year = 2007, month = 6, day = 16, hour = 12, minute = 0;
    double seconds = 0;
    double timeZone = 0;  // hours east of Greenwich
    bool daylightSaving = false;

    void AddSeconds(int64_t count);
    // The Julian date in universal time. With `terrestrial`, in the clock by which planets are computed,
    // which is 65 s ahead.
    [[nodiscard]] double GetJulianDate(bool terrestrial = false) const;
    friend bool operator==(const LocalTime&, const LocalTime&) = default;
};

struct Location {
    double latitude = 0, longitude = 0;  // degrees north and east
    double altitude = 0;                 // m
    friend bool operator==(const Location&, const Location&) = default;
};

// Where things stand in the sky, without the lift that the air gives them at the horizon.
struct Ephemeris {
    Vec3d sun{0, 1, 0}, moon{0, -1, 0};
    double moonPhase = 0;  // the part of its disc that is lit
    Matrix33d toStars;     // turns a direction into the frame in which the stars stand still

    void Update(const LocalTime& time, const Location& location);
};

// Where an atmosphere gets its files from.
class ResourceLoader {
  public:
    virtual ~ResourceLoader() = default;
    // A text ends with a zero byte, which counts in the size.
    [[nodiscard]] virtual std::optional<std::vector<char>> Load(std::string_view name, bool text) const = 0;
    [[nodiscard]] virtual std::vector<std::string> List(std::string_view folder) const = 0;
};

class Atmosphere {
  public:
    struct Conditions {
        Location location;
        LocalTime time;
        double turbidity = 2.2;     // 1.8 is the clearest air, 20 thick smog
        double visibility = 30000;  // m
        double lightPollution = 0;  // W/m²; 0.01 is a city's
        friend bool operator==(const Conditions&, const Conditions&) = default;
    };
    struct Fog {
        Vec3 color;
        double density = 0;  // 1/m
    };
    struct Haze {  // a layer over the ground
        Vec3 color;
        double depth = 0;    // m
        double density = 0;  // 1/m
    };

    Conditions conditions;  // they count from the next `BeginFrame` on
    Haze haze;

    // Reads the options of the files "Settings/*.sky". Gives what is wrong with one, else nothing.
    [[nodiscard]] std::optional<std::string> Initialize(const ResourceLoader& resources);

    void SetOption(std::string_view key, std::string_view value);  // a number, "yes" or "no"
    [[nodiscard]] double GetNumber(std::string_view key) const;    // 0 for an unknown key
    [[nodiscard]] bool GetFlag(std::string_view key) const;
    // With tone mapping no colour exceeds 1.
    void SetToneMapping(bool on) { toneMapping = on; }
    bool IsToneMapping() const { return toneMapping; }

    void SetFog(const Fog& newFog);  // values outside their ranges change nothing
    void ClearFog() { fog = {}; }
    const Fog& GetFog() const { return fog; }
    [[nodiscard]] std::optional<Fog> GetOwnFog() const;  // none when the air is too clear for fog

    void BeginFrame(const Vec3& viewDirection);
    uint32_t GetRevision() const { return revision; }  // changes with the light of the sky

    const Ephemeris& GetEphemeris() const { return ephemeris; }
    Vec3 GetSunOrMoonDirection() const;  // towards the one that gives more light
    Vec3 GetSunOrMoonColor() const;
    Vec3 GetAmbientColor() const;
    Vec3 GetHorizonColor(
        double fieldOfView) const;  // the mean over this angle around the view's heading, in degrees

    // What a picture of the sky is made of, as amounts of light before tone mapping.
    Vec3 GetSkyLight(const Vec3& direction) const;
    Vec3 GetSunDiscLight() const { return light.sunDisc; }
    Vec3 GetMoonDiscLight() const { return light.moonDisc; }
    float GetStarLight() const { return light.stars; }
    Vec3 ToneMap(const Vec3& amount) const;

  private:
    // How one component of the colour, the luminance or a chromaticity, is spread over the sky.
    struct Distribution {
        std::array<float, 5> terms = {};
        float scale = 0;
        float At(float cosZenith, float angleToSun) const;
    };
    struct Light {
        std::array<Distribution, 3> day;
        Vec3 daySun;  // the sun of the daylight model, which never sets
        float exposure = 0, contrast = 1, brightest = 0;
        float afterglow = 0, dusk = 0;
        Vec3 night, cityGlow;
        Vec3 sun, moon, ambient, sunDisc, moonDisc;
        float stars = 0;
    };
    static constexpr size_t horizonSteps = 72;

    void ComputeDaylight();
    void ComputeNight();
    void ComputeGroundLight();
    Vec3 GetTransmission(double height) const;
    bool IsMoonlit() const;

    std::map<std::string, std::string, std::less<>> options = {{"brightness", "1"},
                                                               {"sky-box-gamma", "1.8"},
                                                               {"sun-transmission-scale", "0.15"},
                                                               {"sun-scattered-scale", "0.65"},
                                                               {"air-mass-multiplier", "1"},
                                                               {"max-skylight-luminance", "40"},
                                                               {"perez-a-scale", "1"},
                                                               {"perez-b-scale", "1"},
                                                               {"perez-c-scale", "1"},
                                                               {"perez-d-scale", "1"},
                                                               {"perez-e-scale", "1"},
                                                               {"glare-brightness", "1"},
                                                               {"star-point-size", "1"}};
    bool toneMapping = true;
    Fog fog;
    std::optional<Conditions> computedFor;
    uint32_t revision = 0;
    Ephemeris ephemeris;
    Light light;
    std::array<Vec3, horizonSteps> horizon;  // light, from the north over the east
    float heading = 0;                       // of the view, in radians from the north over the east
};

// Convert amounts of light to the colours that a screen shows for them, and back.
Vec3 LightToColor(const Vec3& light);
Vec3 ColorToLight(const Vec3& color);

}  // namespace platform
