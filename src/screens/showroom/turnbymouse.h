// A scene display in which the pointer turns a vehicle, tilts the camera and zooms. As there is one scene,
// all of them share one state.
#pragma once

#include "screens/showroom/turntable.h"
#include "ui/widgets/scenedisplay.h"

class Instance;

class Options_3DSpinner : public Options_SceneDisplay {
  public:
    Options_3DSpinner();
    ~Options_3DSpinner() override { vehicle = nullptr; }

    int OnMousePress() override;
    int OnMouseRelease() override { return EndDrag(); }
    int OnRightPress() override;
    int OnRightRelease() override { return EndDrag(); }
    void OnLostFocus() override { EndDrag(); }
    void Apply() override;
    void Initialize() override;
    void Update() override;
    void ReleaseScene() override;
    void LoadScene() override;

    static void ReadViewSettings();  // reads the file beside the profile's showroom

    static inline Instance* vehicle = nullptr;  // in the scene
    static inline ShowroomViewSettings settings{.pitch = {-0.27f, -0.7f, -0.1f}};
    static inline ShowroomCamera camera;
    static inline Turntable turntable;

  private:
    static int EndDrag();
    ShowroomDrag ReadDrag() const;
    void CameraStep();
    void TurntableStep();

    static inline bool leftDrag = false, rightDrag = false;
    static inline MenuPoint previousPointer;  // y of the last frame, x of the turntable's last sample
};
