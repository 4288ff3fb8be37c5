// What the presets of rules, difficulty and display stand for: a value for each of some single settings.
#pragma once

#include <variant>
#include <vector>

#include "game/settings/settings.h"

struct ProfileSettings;

// It refers to the entries of a profile, which must outlive it. "Custom" has no members.
class Preset {
  public:
    [[nodiscard]] static Preset OfRules(ProfileSettings& profile, int level);
    [[nodiscard]] static Preset OfDifficulty(ProfileSettings& profile, int level);
    [[nodiscard]] static Preset OfDisplay(ProfileSettings& profile, int level);

    void Apply() const;
    [[nodiscard]] bool Holds() const;        // its settings have its values
    [[nodiscard]] bool IsUntouched() const;  // they have those of a new profile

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
