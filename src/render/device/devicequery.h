// Named questions to the device: whether it has done all that was sent before the question, how many pixels
// were drawn, what time its clock shows.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "platform/graphics.h"

class DeviceQuery {
  public:
    static constexpr size_t maxNameLength = 63;

    std::string name = "UnnamedQuery";
    platform::QueryKind kind = platform::QueryKind::event;
    bool issued = false;  // begun, and the result not read yet

    // Create, CreateObject, Begin and End give 0, or -1 after an engine error.
    [[nodiscard]] int Create(std::string_view newName, platform::QueryKind newKind,
                             platform::GraphicsDevice* device);
    [[nodiscard]] int CreateObject(platform::GraphicsDevice& device);
    int Begin();
    int End();
    // None while the result is not ready: the query then stays issued.
    [[nodiscard]] std::optional<uint64_t> GetResult(bool flush);
    void Release();

  private:
    bool NeedsBegin() const { return kind == platform::QueryKind::occlusion; }
    std::unique_ptr<platform::Query> query;
};
