// A camera to come back to. It is known by its name, for those on the vehicle are replaced whenever another
// vehicle is viewed.
#pragma once

#include <string>

namespace oxaCam {
class oxaBaseCam;
}

class RememberedCamera {
  public:
    RememberedCamera(const oxaCam::oxaBaseCam* camera = nullptr);
    [[nodiscard]] oxaCam::oxaBaseCam* Find() const;  // none when there is no such camera now

  private:
    std::string name;
    bool onVehicle = false;  // tells the camera from one beside the track with the same name
};
