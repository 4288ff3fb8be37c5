// The showroom: the profile's vehicle in the profile's room. It notices when the vehicle, the livery or the
// helmet changes; other widgets ask for more through `menuState`.
//
// With CAPTION1 "MIN" the Enter key leads to the page SHOWROOM_FULLSCREEN, with "MAX" back again.
#pragma once

#include "screens/showroom/turnbymouse.h"

struct VehicleEntry;

class Options_VehicleDisplay : public Options_3DSpinner {
  public:
    Options_VehicleDisplay();

    void Initialize() override;
    void UpdateScene() override;
    void LoadScene() override;  // loads only the liveries when nothing else has changed

  protected:
    static void TakeCareerUpgrades(std::string_view vehicleFile);
    static void DressVehicle();

  private:
    void HandleEnterKey();
    static void NoticeChanges(const VehicleEntry& entry);
    static void ShowOwnershipSigns(const VehicleEntry& entry);
    void BuildScene();
    static void SetUpVehicle();
    static void ApplyLiveries();
};

// The showroom of the main page. There, parts that were only tried on come off, and the last session's field
// is forgotten.
class Options_MainPageVehicleDisplay : public Options_VehicleDisplay {
  public:
    void OnPageEnter() override;
    void Update() override;

  private:
    void CheckOnEntry();

    bool entryPending = false;  // the work of entering the page waits until no session is loaded
};
