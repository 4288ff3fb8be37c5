// A window on a 3-D scene, which CAPTION2 names. All displays share one scene and its view "SPINNERVIEW".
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

    virtual void UpdateScene() {}  // for subclasses, from their own `Update`
    virtual void LoadScene();      // the one of `sceneName`; on failure there is no scene
    virtual void OnSceneLoaded() {}

    static inline Scene* scene = nullptr;
    static inline View* view = nullptr;
    static inline std::string sceneName;  // emptied when its scene is released

  private:
    static inline int displayCount = 0;
    std::string
        askedFor;  // each asks once: two displays on a page would take the scene from each other for ever
};
