// The pictures of the clouds, which the authority chooses for everybody, and the billboards that show them.
// Main thread; the simulation thread of the authority reads the choice, which stands during a session.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/vector.h"
#include "world/weather/weathersample.h"

struct CloudLayer;
struct GameEvent;
class SkyRenderer;

class CloudTextureSet {
  public:
    static constexpr size_t typeCount = WeatherSample::Clouds::none;

    void Reset() { *this = {}; }  // the billboards belong to the sky, which keeps them
    void ChooseTextures();
    void ApplyTextures(SkyRenderer* sky);
    const std::string& GetPath(size_t type) const { return paths[type]; }  // empty without a picture

    void SendCloudMap(float time) const;
    // With `atOnce` the pictures are shown at once, even when the event belongs to another session than the
    // current one.
    void ReceiveCloudMap(const GameEvent& event, SkyRenderer* sky, bool atOnce);

    void PlaceBillboards(const WeatherSample::Clouds& clouds, const Vec3& camera, SkyRenderer* sky);

  private:
    void CreateBillboards(SkyRenderer& sky);
    void HideBillboards();
    CloudLayer* TakeBillboard(uint8_t type);

    static constexpr int32_t noSession = -1;
    int32_t pendingSession = noSession;  // the session from which on the received pictures are shown
    bool cirrusAlongX = false;
    float scale = 1000;  // a part of the message that the drawing does not use
    std::array<std::string, typeCount> paths;
    std::array<bool, typeCount> pictured{};  // for each type: whether its pictures are loaded
    std::array<std::vector<CloudLayer*>, typeCount> billboards;
};

[[nodiscard]] std::string_view GetCloudTypeName(size_t type);  // how the names of its pictures begin
[[nodiscard]] std::string GetSkyResourceFolder();              // without a trailing back-slash
