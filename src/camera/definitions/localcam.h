// A camera that rides on a vehicle, as camera files define it.
#pragma once

#include <string>
#include <string_view>

struct MasFile;

namespace oxaCam {

class oxaLocalCam {
  public:
    std::string name;
    // Reads the block behind the line that named the camera. 0, or 1 when it cannot be read.
    int Parse(MasFile& file, std::string_view cameraName);
};

}  // namespace oxaCam
