// The presets of rules, difficulty and display: each stands for a value in each of several settings.
#pragma once

#include <variant>
#include <vector>

#include "game/settings/settings.h"

struct ProfileSettings;

// Points to the entries of a profile, which must outlive the preset. The preset "Custom" has no members.
class Preset {
  public:
    [[nodiscard]] static Preset OfRules(ProfileSettings& profile, int level);
    [[nodiscard]] static Preset OfDifficulty(ProfileSettings& profile, int level);
    [[nodiscard]] static Preset OfDisplay(ProfileSettings& profile, int level);

    void Apply() const;
    [[nodiscard]] bool Holds() const;        // the profile's settings have the preset's values
    [[nodiscard]] bool IsUntouched() const;  // the preset's settings have the values of a new profile

  private:
    struct Member {
        std::variant<PFLong*, PFFloat*, PFBool*> entry;
        float value;
        bool isCopy;  // sessions and replays fill it, so that it tells nothing of the player's choice
    };

    template <class T>
    void Add(PFData<T>& entry, std::type_identity_t<T> value, bool isCopy = false) {
        members.push_back({&entry, float(value), isCopy});
    }

    std::vector<Member> members;
};
