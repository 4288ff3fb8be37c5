#include "net/matchmaker.h"

#include "net/transport/hostresolver.h"

void Matchmaker::SetEndpoint(const MatchmakerEndpoint& service) {
    endpoint = service;
    if (endpoint.port == 0) endpoint.port = MatchmakerEndpoint().port;
}

void Matchmaker::SetAccount(std::string_view email, std::string_view password) {
    hasAccount = !email.empty() && !password.empty();
    retriever.SetAccount(email, password);
}

bool Matchmaker::RetrieveServers(std::string_view direction, std::string_view field,
                                 std::string_view comparison, std::string_view value) {
    if (!HasEndpoint() || !hasAccount) return false;
    retriever.Stop();
    retriever.SetMatchmaker(endpoint);
    retriever.SetQuery(direction, field, comparison, value);
    retriever.SetFilterMode(passwordFilter ? "exclusive" : "null");
    return retriever.Start();
}

bool Matchmaker::RetrieveServersAndWait(std::string_view direction, std::string_view field,
                                        std::string_view comparison, std::string_view value) {
    return !IsRetrievingServers() && RetrieveServers(direction, field, comparison, value) &&
           retriever.WaitFinished();
}

void Matchmaker::Advertise(bool on) {
    if (!on) {
        advertiser.Stop();
        responder.Stop();
        return;
    }
    if (!HasEndpoint()) return;
    advertiser.SetMatchmaker(endpoint);
    advertiser.SetDocumentRoot(httpServer.GetDocumentRoot());
    StartQueryResponder();
    advertiser.Start();  // an advertiser that runs already goes on with the new values
}

void Matchmaker::StartQueryResponder() {
    const auto listing = GetAdvertisedListing();
    if (listing->lanAddress == 0) listing->lanAddress = HostResolver::LocalHostAddress();
    if (listing->lanQueryPort == 0) listing->lanQueryPort = listing->wanQueryPort;
    responder.SetPort(listing->lanQueryPort);
    responder.Start();
}

bool Matchmaker::StartHttpServer(std::string_view address, uint16_t port, std::string_view documentRoot,
                                 uint32_t sizeLimitMB) {
    return httpServer.StartServer({std::string(address), port, std::string(documentRoot), sizeLimitMB,
                                   [this](std::string_view path) { return advertiser.IsOffered(path); }});
}
