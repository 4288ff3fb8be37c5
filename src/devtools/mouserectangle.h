// The rectangle that a person drags with the left mouse button to select things in the scene. Main thread.
#pragma once

#include <optional>

#include "foundation/vector.h"

class View;

class MouseRectangle {
  public:
    struct Pixel {
        float x = 0, y = 0;
    };
    struct Area {
        Pixel from, to;
        [[nodiscard]] bool Covers(const View& view,
                                  const Vec3& point) const;  // a world point; false on the edge
    };

    [[nodiscard]] std::optional<Area> Follow();  // called in every frame; returns the area when the drag ends
    void Cancel() { anchor.reset(); }
    void Draw() const;

  private:
    std::optional<Pixel> anchor;
};
