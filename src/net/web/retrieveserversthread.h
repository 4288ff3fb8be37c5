// Asks the matchmaking service for its list of servers, once for each start.
#pragma once

#include <vector>

#include "foundation/thread.h"
#include "net/serverlisting.h"
#include "net/web/matchmakerendpoint.h"

namespace wTavik {

class RetrieveServersThread : public tTavik::Thread {
  public:
    RetrieveServersThread();
    ~RetrieveServersThread() override { Stop(); }

    // What the Set functions set counts from the next start of the thread.
    void SetMatchmaker(const MatchmakerEndpoint& endpoint);
    void SetAccount(std::string_view email, std::string_view password);
    void SetQuery(std::string_view direction, std::string_view field, std::string_view comparison,
                  std::string_view value);
    void SetFilterMode(std::string_view mode);  // "null", "inclusive" or "exclusive"
    void SetDevelopment(bool wanted);

    [[nodiscard]] size_t GetCount() const;
    [[nodiscard]] std::optional<ServerListing> GetServer(size_t index) const;
    void Sort(SortField field, bool ascending);
    void Clear();

  private:
    struct Request {
        MatchmakerEndpoint matchmaker;
        std::string email, password;
        std::string direction = "ascend", field, comparison, value;
        std::string filterMode;
        bool development = false;

        [[nodiscard]] std::string GetPath() const;
    };
    void Run();
    void ReadList(std::string_view reply);

    mutable std::mutex guard;  // guards the request and the list
    Request request;
    std::vector<ServerListing> listings;
};

}  // namespace wTavik
