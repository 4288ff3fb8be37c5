// Pictures and movies that follow the player's mod, team, vehicle, nationality or track. No list names their
// files: each is found by a pattern.
#pragma once

#include <optional>
#include <string>

#include "ui/widgets/movie.h"
#include "ui/widgets/picture.h"

// Shows the file whose name is that of its subject without the extension, followed by CAPTION1; else nothing.
class Options_PictureRelativeImageFile : public Options_Picture {
  public:
    void Draw() override;
    const OptionsFrame* GetPictureFrame() override { return &ownFrame; }

    virtual std::string GetBaseName() const = 0;

  private:
    std::string baseName;
};

// The team's picture, of the vehicle that a list highlights; in a season, of the one that races it.
struct Options_PictureTeamThemedDisplay : Options_PictureRelativeImageFile {
    std::string GetBaseName() const override;
};

// "Teams\Blue\Car1\Car1.veh" has the base name "Teams\Blue\Blue".
struct Options_PictureTeamParentDirectoryDependent : Options_PictureRelativeImageFile {
    std::string GetBaseName() const override;
};

struct Options_PictureTrackDependent : Options_PictureRelativeImageFile {
    std::string GetBaseName() const override;
};

// A picture that is initialised again whenever its key changes.
class Options_ProfilePicture : public Options_Picture {
  public:
    void UpdatePicture() override;
    const OptionsFrame* GetPictureFrame() override { return &ownFrame; }

  protected:
    virtual std::string GetProfileKey() const = 0;
    bool Show(std::string_view file, std::string_view fallback);  // without either file the old picture stays

    std::string profileKey;
};

// Shows a picture from the folder of the physics of the player's team. Its name is that of the manufacturer,
// followed by CAPTION2.
class Options_TeamThemeBGDisplay : public Options_ProfilePicture {
  public:
    void Initialize() override;
    void OnPageEnter() override { Initialize(); }  // the list of teams may stand later in the script
    void UpdatePicture() override;

  protected:
    std::string GetProfileKey() const override;
    const class Options_TeamData* SelectPlayersTeam();
};

struct Options_TeamThemeMainPageBGDisplay : Options_TeamThemeBGDisplay {
    void Initialize() override;
};

class Options_GameIconDisplay : public Options_ProfilePicture {
  public:
    explicit Options_GameIconDisplay(std::string_view fileEnding) : ending(fileEnding) {}
    void Initialize() override;

  private:
    std::string GetProfileKey() const override;

    std::string_view ending;
};

// Shows the team's icon, which may lie anywhere below the data root.
class Options_TeamIconDisplay : public Options_ProfilePicture {
  public:
    void Initialize() override;

  private:
    std::string GetProfileKey() const override;
};

// Shows the flag of the player's nationality, which may lie anywhere below the data root.
class Options_FlagIconDisplay : public Options_ProfilePicture {
  public:
    void Initialize() override;

  private:
    std::string GetProfileKey() const override;
};

class Options_TeamThemeBinkDisplay : public Options_BinkAnimation {
  public:
    explicit Options_TeamThemeBinkDisplay(std::string_view fileEnding) : ending(fileEnding) {}

    void Initialize() override;
    void Update() override;

  private:
    std::string_view ending;
    std::string modFile;
};
