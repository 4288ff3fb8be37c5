// A tyre as a rigid ring that is held on its rim by the sidewalls, from a tyre file (.tgm).
#pragma once

#include <string_view>

class pmRigidBody;

class RigidRingTire {
  public:
    // The ring takes the rim's place and motion when there is one. Friction coefficients serve when the file
    // has none; gauge pressure in Pa, temperature in K. Stays unloaded, with a trace line, when the file
    // can't be read.
    void LoadFromFile(const pmRigidBody* rim, std::string_view path, double radius, double defaultStatic,
                      double defaultSliding, double gaugePressure, double temperature);
    bool IsLoaded() const;
    double GetRadius() const;  // m, without load

    struct ProfilePoint {
        double lateral = 0, radial = 0;  // m
    };
    ProfilePoint GetProfilePoint(int k) const;  // outside of the tread and shoulders, 0 to 6
};
