/*
 * Marks a plug-in that has thrown as failed, which stops further calls to it, and reports it by
 * path and reason.
 */
#include "game/guardedplugin.h"

#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "screens/gamemessage.h"

void GuardedPlugin::TakeOut(const char* reason) const {
    failed = true;
    TRACE(1, "The plug-in \"%s\" failed and is not called any more: %s", path.c_str(), reason);
    PostGameNoticeEvent("The plug-in " + std::string(GetPathFileName(path)) + " failed", false);
}
