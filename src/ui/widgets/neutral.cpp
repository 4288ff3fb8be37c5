// Answers for what is not built yet: the pieces that stand here are missing.
#include "ui/widgets/generictypes.h"

GizmoPointer CreateGenericGizmo(std::string_view) { return nullptr; }
std::span<const std::string_view> GetGenericTypeNames() { return {}; }
