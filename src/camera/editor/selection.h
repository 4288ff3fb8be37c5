// Which cameras the camera editor works on. They are known by their places in the managers' lists, which move
// in memory as they grow.
#pragma once

#include <compare>
#include <set>
#include <vector>

#include "camera/definitions/trackingcam.h"

struct CameraPlace {
    static constexpr size_t mostOfAKind = 256;  // further ones have no marker and cannot be selected

    size_t index = 0;
    oxaCam::oxaBaseCam::Kind kind = oxaCam::oxaBaseCam::local;

    [[nodiscard]] oxaCam::oxaBaseCam* Find() const;  // none when the list is shorter
    friend auto operator<=>(const CameraPlace&, const CameraPlace&) = default;
};

struct ListedCamera {
    CameraPlace place;
    oxaCam::oxaBaseCam& camera;
    oxaCam::oxaStaticCam* trackside;  // the camera as a trackside one; null for an onboard camera

    bool IsInGroups(int32_t mask) const { return !trackside || trackside->groups & mask; }
};
// First the onboard, then the static, then the tracking cameras.
[[nodiscard]] std::vector<ListedCamera> ListEditedCameras();

struct CameraSelection {
    std::set<CameraPlace> cameras;
    std::set<size_t> controlPoints;  // of the path that `GetPath` returns

    bool Toggle(const CameraPlace& place);  // true when the camera is selected afterwards
    [[nodiscard]] std::vector<size_t> GetIndices(oxaCam::oxaBaseCam::Kind kind) const;
    // The first selected camera; none when it is of another kind.
    template <class Camera = oxaCam::oxaBaseCam>
    [[nodiscard]] Camera* GetFirst() const {
        return cameras.empty() ? nullptr : dynamic_cast<Camera*>(cameras.begin()->Find());
    }
    // The path of the selected camera; none when several cameras are selected, or when it has no path.
    [[nodiscard]] const MovementPath* GetPath() const;
};
