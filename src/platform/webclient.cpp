#include "platform/webclient.h"

#include <curl/curl.h>

#include <memory>

namespace platform {

namespace {

constexpr int askInterval = 20;  // ms between two questions whether the reply is still wanted

struct Collector {
    std::string& body;
    size_t limit;
};

size_t Collect(char* bytes, size_t, size_t count, void* context) {
    Collector& collector = *static_cast<Collector*>(context);
    if (count > collector.limit - collector.body.size()) return 0;
    collector.body.append(bytes, count);
    return count;
}

bool RunTransfer(CURL* easy, const WebLimits& limits) {
    const std::unique_ptr<CURLM, decltype(&curl_multi_cleanup)> multi(curl_multi_init(), curl_multi_cleanup);
    if (!multi || curl_multi_add_handle(multi.get(), easy) != CURLM_OK) return false;
    int running = 1;
    while ((!limits.wanted || limits.wanted()) && curl_multi_perform(multi.get(), &running) == CURLM_OK &&
           running > 0)
        curl_multi_poll(multi.get(), nullptr, 0, askInterval, nullptr);
    int left = 0;
    const CURLMsg* outcome = curl_multi_info_read(multi.get(), &left);
    const bool succeeded = outcome && outcome->msg == CURLMSG_DONE && outcome->data.result == CURLE_OK;
    curl_multi_remove_handle(multi.get(), easy);
    return succeeded;
}

}  // namespace

std::optional<WebReply> PerformWebRequest(const WebRequest& request, const WebLimits& limits) {
    static const bool started = curl_global_init(CURL_GLOBAL_DEFAULT) == CURLE_OK;
    if (!started) return std::nullopt;

    const std::unique_ptr<curl_slist, decltype(&curl_slist_free_all)> headers(
        curl_slist_append(nullptr, "Expect:"), curl_slist_free_all);
    const std::unique_ptr<CURL, decltype(&curl_easy_cleanup)> handle(curl_easy_init(), curl_easy_cleanup);
    if (!headers || !handle) return std::nullopt;
    for (const std::string& header : request.headers) curl_slist_append(headers.get(), header.c_str());

    WebReply reply;
    Collector collector{reply.body, limits.replySize};
    CURL* easy = handle.get();
    curl_easy_setopt(easy, CURLOPT_URL, request.url.c_str());
    curl_easy_setopt(easy, CURLOPT_PROTOCOLS_STR, "http,https");
    curl_easy_setopt(easy, CURLOPT_PROXY, "");
    curl_easy_setopt(easy, CURLOPT_PATH_AS_IS, 1L);
    curl_easy_setopt(easy, CURLOPT_HTTP_VERSION, long(CURL_HTTP_VERSION_1_1));
    curl_easy_setopt(easy, CURLOPT_NOSIGNAL, 1L);
    curl_easy_setopt(easy, CURLOPT_QUICK_EXIT, 1L);  // nobody waits for a name server that is silent
    curl_easy_setopt(easy, CURLOPT_TIMEOUT_MS, long(limits.time * 1000));
    curl_easy_setopt(easy, CURLOPT_USERAGENT, request.userAgent.c_str());
    curl_easy_setopt(easy, CURLOPT_HTTPHEADER, headers.get());
    curl_easy_setopt(easy, CURLOPT_WRITEFUNCTION, Collect);
    curl_easy_setopt(easy, CURLOPT_WRITEDATA, &collector);
    if (request.body) {
        curl_easy_setopt(easy, CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t(request.body->size()));
        curl_easy_setopt(easy, CURLOPT_POSTFIELDS, request.body->data());
    }
    if (!RunTransfer(easy, limits)) return std::nullopt;

    long status = 0;
    curl_off_t length = -1;
    curl_easy_getinfo(easy, CURLINFO_RESPONSE_CODE, &status);
    curl_easy_getinfo(easy, CURLINFO_CONTENT_LENGTH_DOWNLOAD_T, &length);
    reply.status = int(status);
    reply.contentLength = length;
    return reply;
}

}  // namespace platform
