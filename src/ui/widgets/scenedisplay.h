// A window on a 3-D scene, which CAPTION2 names. All displays share one scene and its first view.
#pragma once

#include <string>

#include "ui/basegizmo.h"

class Scene;
class View;

class Options_SceneDisplay : public Options_BaseGizmo {
  public:
    Options_SceneDisplay() { ++displayCount; }
    ~Options_SceneDisplay() override {
        if (--displayCount == 0) Options_SceneDisplay::ReleaseScene();
    }

    void Draw() override;
    void ReleaseScene() override;
    void OnPageEnter() override;
    void Initialize() override;
    void Update() override;

    virtual void UpdateScene() {}  // called by subclasses, from their own `Update`
    virtual void LoadScene();      // loads the scene `sceneName`; `scene` stays null when that fails
    virtual void OnSceneLoaded() {}

    static inline Scene* scene = nullptr;
    static inline View* view = nullptr;
    static inline std::string sceneName;  // empty after the scene has been released

  private:
    static inline int displayCount = 0;
    // The scene that this display has asked for. It asks only once: otherwise two displays with different
    // scenes would replace each other's for ever.
    std::string askedFor;
};
