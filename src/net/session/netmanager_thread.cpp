// The network thread's loop.
#include <cmath>

#include "foundation/text.h"
#include "foundation/timer.h"
#include "net/session/netmanager.h"

using platform::AddressText;

namespace {

constexpr double maxPassTime = 10;  // s; when the process stood still for longer, the rest does not count
constexpr int passesPerReport = 2500;

}  // namespace

void NetManager::MainThread() {
    const double interval = params.timing.maintenanceInterval;
    Stopwatch watch;
    double sinceMaintenance = 0;      // s
    int64_t passes = 0, skipped = 0;  // skipped: those that found nothing to do
    while (thread.NextPass()) {
        const double rest = outgoing.GetCount() > 0 ? 0 : std::max(interval - sinceMaintenance, 0.0);
        const int received = ReceivePass(int(std::ceil(rest * 1000)));
        const int sent = SendPass();

        sinceMaintenance += std::clamp(watch.Lap(), 0.0, maxPassTime);
        if (sinceMaintenance > interval) {
            RunMaintenance(sinceMaintenance);
            sinceMaintenance = 0;
        }
        if (received + sent == 0)
            ++skipped;
        else if (++passes % passesPerReport == 0)
            Report(notable, "<<<<<<<<<<<| Completed MainThread() Pass %d (%d s / %d r)", int(passes), sent,
                   received);
    }

    const double seconds = std::max(watch.GetElapsed(), 0.0001);
    const std::string dashes = "------------------------------------------------------------";
    const std::string stars = "|**********************************************************|";
    for (const std::string& line :
         {dashes, stars, stars, std::string("|**       MainThread() Exiting                           **|"),
          FormatText("|** %d passes in %8.2f seconds (%8.3f p/s)", int(passes), seconds,
                     double(passes) / seconds),
          FormatText("|** %d passes skipped in %8.2f seconds (%8.3f p/s)", int(skipped), seconds,
                     double(skipped) / seconds),
          stars, stars, dashes})
        Report(notable, "%s", line.c_str());
}

void NetManager::RunMaintenance(double elapsed) {
    const Lock lock(mutex);
    acceptPaused = false;
    AdvanceRetryQueue(elapsed);
    MaintainJoin();
    watched = connections;
    for (const auto& connection : watched)
        if (!connection->closing) Maintain(*connection);
    watched.clear();
    RunNodeUpdateRound();
}
