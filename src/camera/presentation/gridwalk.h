// A camera that glides down the starting grid, slows at each car and lingers after the last. Main thread.
#pragma once

#include <cstdint>

#include "camera/definitions/trackingcam.h"
#include "camera/presentation/rememberedcamera.h"

class Gridwalk {
  public:
    Gridwalk();   // takes over the view
    ~Gridwalk();  // gives the view back
    Gridwalk(const Gridwalk&) = delete;
    Gridwalk& operator=(const Gridwalk&) = delete;

    [[nodiscard]] bool Step(float step);  // moves on by `step` seconds; true when the walk is done

  private:
    enum Stage { title, walking, lingering };

    void BuildPath();
    float GetWayLeft() const;  // what is left of the stretch to the current car, from 1 to 0
    Vec3 GetAim() const;
    void GoToNextCar();
    void Place(float step);

    RememberedCamera originalCamera;
    int32_t carCount;  // cars at the beginning: those that join later are not visited
    oxaCam::oxaTrackingCam camera;
    Stage stage = title;
    float stageTimer = 3;  // s
    int32_t gridPosition = -1;
};
