// Which team has which pit, and the doors, tents and boxes that show whether a pit is in use.
#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class Instance;

class PitBoxes {
  public:
    static constexpr int mostPits = 52;

    std::atomic<bool> numbersStale{false};  // any thread; a vehicle has got another pit or new graphics

    // The season's list names the team of each pit. It is read when it is first needed.
    std::optional<std::string_view> GetPitGroupName(int pit);
    std::optional<int> FindPitGroup(std::string_view name);
    int32_t GetPitGroupShare(int pit);  // how many vehicles the pit takes

    void FindPitBoxObjects();  // called when the track's scene has been made
    [[nodiscard]] bool IsPitBoxObject(const Instance& instance) const;
    void UpdatePitBoxObjects();  // called after a vehicle got a pit or left
    void ShowAllPitBoxObjects();
    void UpdatePitBoxNumbers();
    void ReassignPits();
    void Clear();

  private:
    struct Group {
        std::string name;
        int32_t share = 1;
    };
    struct Objects {
        Instance *door = nullptr, *tent = nullptr, *box = nullptr;
    };
    std::optional<std::vector<Group>> groups;
    std::array<Objects, mostPits> objects{};

    const std::vector<Group>& GetGroups();
    static std::vector<Group> ParsePitGroupOrder();
    void PutUpLogos();
};
