// All components of the program: made in their order, destroyed in reverse. While one of these lives, the
// components' pointers (`game`, `osMan`, `vidMan`, ...) are set.
#pragma once

#include <memory>

struct Components {
    Components();
    ~Components();
    Components(const Components&) = delete;
    Components& operator=(const Components&) = delete;

  private:
    struct All;
    std::unique_ptr<All> all;
};
