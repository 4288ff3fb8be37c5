// The lists of mods, teams, helmets and nationalities that the menus choose from. Loading a mod fills them.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct VehicleEntry;

// Named entries, one of them current, and the order in which a menu shows those that it may show.
class GenericManager {
  public:
    virtual ~GenericManager() = default;

    int current = 0;

    int GetCount() const { return int(entries.size()); }
    int GetListedCount() const { return int(listed.size()); }
    // Each gives the empty text outside its list.
    const std::string& GetName(int i) const { return GetEntry(i).name; }
    const std::string& GetText(int i) const { return GetEntry(i).text; }
    const std::string& GetListedName(int position) const;

    virtual bool Select(int i);                // an index outside the list changes nothing
    void SelectByName(std::string_view name);  // the first entry for an unknown one

  protected:
    struct Entry {
        std::string name, text, file;
    };
    std::vector<Entry> entries;
    std::vector<int> listed;  // indices of entries

    bool Has(int i) const { return i >= 0 && i < GetCount(); }
    const Entry& GetEntry(int i) const;
    void ListAll(std::vector<Entry> found);
};

class ModManager : public GenericManager {
  public:
    void List();
    // Each makes the mod current; true when it was asked to load it and has.
    bool SelectMod(int i, bool load);
    bool FindModFile(std::string_view fileName, bool load);
    // Files are paths below the mods folder.
    std::optional<std::string> GetModNameForFile(std::string_view fileName) const;
    std::optional<std::string> GetModFile(int i) const;
};

// Its texts are the descriptions of each team's vehicles, and `current` is a listed position. With
// `profileFilter` only what the player may drive counts.
class TeamManager : public GenericManager {
  public:
    void List();
    void Rebuild(bool profileFilter);  // which teams are listed
    // Gives the player the team's first vehicle and leaves its vehicles in the shared list; gives their
    // number.
    int SelectTeam(std::optional<std::string_view> team, bool profileFilter);
    bool SelectTeamAt(int position, bool profileFilter);
    bool SelectByName(std::string_view team, bool profileFilter);  // false when it is not listed
    const VehicleEntry* FindVehicleOfTeam(int position) const;
};

class HelmetManager : public GenericManager {
  public:
    void List();
    bool Select(int i) override;                              // also in the profile
    std::string FindHelmetFile(std::string_view name) const;  // empty for an unknown one
};

class NationalityManager : public GenericManager {
  public:
    void List();
    bool Select(int i) override;  // also in the profile
};

inline ModManager modManager;
inline TeamManager teamManager;
inline HelmetManager helmetManager;
inline NationalityManager nationalityManager;

inline void ListMods() { modManager.List(); }
inline void ListTeams() { teamManager.List(); }
inline void ListHelmets() { helmetManager.List(); }
inline void ListNationalities() { nationalityManager.List(); }
