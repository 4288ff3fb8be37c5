// The lists of mods, teams, helmets and nationalities that the menus choose from. Loading a mod fills them.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct VehicleEntry;

// Named entries, of which one is current. `listed` holds those that a menu may show, in its order.
class GenericManager {
  public:
    virtual ~GenericManager() = default;

    int current = 0;

    int GetCount() const { return int(entries.size()); }
    int GetListedCount() const { return int(listed.size()); }
    // Names and texts are empty for an index outside the list.
    const std::string& GetName(int i) const { return GetEntry(i).name; }
    const std::string& GetText(int i) const { return GetEntry(i).text; }
    const std::string& GetListedName(int position) const;

    virtual bool Select(int i);                // an index outside the list changes nothing
    void SelectByName(std::string_view name);  // an unknown name selects the first entry

  protected:
    struct Entry {
        std::string name, text, file;
    };
    std::vector<Entry> entries;
    std::vector<int> listed;  // indices into `entries`

    bool Has(int i) const { return i >= 0 && i < GetCount(); }
    const Entry& GetEntry(int i) const;
    void ListAll(std::vector<Entry> found);
};

class ModManager : public GenericManager {
  public:
    void List();
    // Makes the mod current, and loads it if `load` is set. True only when it was loaded.
    bool SelectMod(int i, bool load);
    bool FindModFile(std::string_view fileName, bool load);  // `SelectMod` for the mod with that file
    // `fileName` is a path below the mods folder.
    std::optional<std::string> GetModNameForFile(std::string_view fileName) const;
    std::optional<std::string> GetModFile(int i) const;
};

// The teams; the text of each lists the descriptions of its vehicles. `current` is a position among the
// listed teams. With `profileFilter`, only vehicles that the player may drive count.
class TeamManager : public GenericManager {
  public:
    void List();
    void Rebuild(bool profileFilter);  // finds out anew which teams are listed
    // Gives the player the team's first vehicle, unless he has one of that team already, and fills the shared
    // vehicle list with those of the team. Gives their number.
    int SelectTeam(std::optional<std::string_view> team, bool profileFilter);
    bool SelectTeamAt(int position, bool profileFilter);
    bool SelectByName(std::string_view team, bool profileFilter);  // false when the team is not listed
    const VehicleEntry* FindVehicleOfTeam(int position) const;
};

class HelmetManager : public GenericManager {
  public:
    void List();
    bool Select(int i) override;                              // also stores the choice in the profile
    std::string FindHelmetFile(std::string_view name) const;  // empty for an unknown name
};

class NationalityManager : public GenericManager {
  public:
    void List();
    bool Select(int i) override;  // also stores the choice in the profile
};

inline ModManager modManager;
inline TeamManager teamManager;
inline HelmetManager helmetManager;
inline NationalityManager nationalityManager;

inline void ListMods() { modManager.List(); }
inline void ListTeams() { teamManager.List(); }
inline void ListHelmets() { helmetManager.List(); }
inline void ListNationalities() { nationalityManager.List(); }
