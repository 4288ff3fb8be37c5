// The machine's configuration, kept in "Config.ini" of the user-data folder. Paths: `MakePath` of the folder
// registry.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/engineerror.h"

class Config : public GameComponent {
  public:
    struct Size {
        int32_t width = 0, height = 0;
    };
    enum Sync { noSync, softwareSync, gpuSync, videoSync };
    enum AutoLaunch { Off, QuickRace, Replay, MultiServer, MultiClient, Movie };

    // Reads the file, or makes it with the defaults; "+dedicated" forces a window.
    void ParseCommandLine(std::string_view commandLine);
    [[nodiscard]] bool Write() const;

    // [COMPONENTS]
    std::string LanguagesFile = "GAME.DIC";              // a file in the options folder
    int32_t CPURating = 0, SystemRAM = 0, VideoRAM = 0;  // a rating without unit, MB, MB; 0: not measured
    int32_t ObjDetail = 2, TexDetail = 2;                // 0..3
    std::string VideoGUID;      // an identifier as `RenderDevice::FormatGUID` writes it
    int32_t VideoDriver = 0;    // adapter index
    int32_t VideoMode = 0;      // mode number
    int32_t VideoRefresh = 60;  // Hz
    Size VideoModeRes;          // the mode's size, by which it is found when another monitor numbers it anew
    bool WindowedMode = true;
    bool RunBenchmarks = false;
    int32_t FSAA = 0;  // 0 none, 2-16 samples a pixel, 32-39 quality levels 1-8
    int32_t VSync = noSync;
    bool WidescreenUI = true, UsePostFX = false, UseHDRProcess = false;
    int32_t ShaderLevel = 0;  // 2 or 3; any other value: automatic
    int32_t SubViews = 0;     // 0 or 2
    Size MinimumVidRes{640, 480}, MaximumVidRes{16384, 16384}, CustomVidRes{1280, 960};
    // [INSTALL]
    std::string InstallFrom;    // the folder of movies that were not installed, with its trailing back-slash
    std::string ModDevProgram;  // a program that the menus can start in place of this one
    // [AUTOLAUNCH]
    AutoLaunch Mode = Off;
    float LaunchTime = 60;  // s without input

    // The multisample flags of the device for the FSAA value.
    [[nodiscard]] uint32_t GetMultisampleFlags() const { return GetMultisampleFlags(FSAA); }
    [[nodiscard]] static uint32_t GetMultisampleFlags(int32_t fsaa);
    // The operating system's name, version and build: "Linux 6.1 Build 0".
    [[nodiscard]] std::string GetOSVersionString() const;
    std::string directXVersion = "9.0c";

  private:
    void Parse(std::string_view text);
};

inline Config* config = nullptr;
