#include "platform/oauth/TokenRequest.h"

#include "platform/oauth/Failure.h"

#include <curl/curl.h>

#include <memory>

namespace OAuth {
namespace {

constexpr std::size_t kLongestAnswer = 1 << 20;

std::size_t Append(const char* bytes, std::size_t, std::size_t count, std::string* answer) {
    return answer->append(bytes, count).size() <= kLongestAnswer ? count : 0;
}

// As curl_easy_perform, which can't be woken.
CURLcode Perform(CURL* request, const std::stop_token& stop) {
    const std::unique_ptr<CURLM, decltype(&curl_multi_cleanup)> multi(curl_multi_init(), curl_multi_cleanup);
    const std::stop_callback wake(stop, [&] { curl_multi_wakeup(multi.get()); });
    curl_multi_add_handle(multi.get(), request);
    int left = 0;
    while (curl_multi_perform(multi.get(), &left) == CURLM_OK && left > 0 && !stop.stop_requested())
        curl_multi_poll(multi.get(), nullptr, 0, 1000, nullptr);
    const CURLMsg* const done = curl_multi_info_read(multi.get(), &left);
    const CURLcode code = done ? done->data.result : CURLE_ABORTED_BY_CALLBACK;
    curl_multi_remove_handle(multi.get(), request);
    return code;
}

std::string Post(const Settings& settings, const std::string& form, const std::stop_token& stop) {
    [[maybe_unused]] static const CURLcode ready = curl_global_init(CURL_GLOBAL_DEFAULT);
    const std::unique_ptr<CURL, decltype(&curl_easy_cleanup)> owner(curl_easy_init(), curl_easy_cleanup);
    CURL* const request = owner.get();
    std::string answer;
    curl_easy_setopt(request, CURLOPT_URL, settings.tokenUrl.c_str());
    curl_easy_setopt(request, CURLOPT_PROTOCOLS_STR, "https,http");
    curl_easy_setopt(request, CURLOPT_POSTFIELDS, form.c_str());
    curl_easy_setopt(request, CURLOPT_WRITEFUNCTION, Append);
    curl_easy_setopt(request, CURLOPT_WRITEDATA, &answer);
    curl_easy_setopt(request, CURLOPT_TIMEOUT_MS, static_cast<long>(settings.requestLimit.count()));
    curl_easy_setopt(request, CURLOPT_NOSIGNAL, 1L);
    if (!settings.proxy.empty())
        curl_easy_setopt(request, CURLOPT_PROXY, settings.proxy.c_str());
    if (const CURLcode code = Perform(request, stop); code != CURLE_OK)
        throw Failure("oauth_unreachable", curl_easy_strerror(code));
    return answer;
}

} // namespace

json11::Json RequestToken(const Settings& settings, Fields grant, const std::stop_token& stop) {
    grant["client_id"] = settings.clientId;
    grant["client_secret"] = settings.clientSecret;
    std::string unreadable;
    const auto answer = json11::Json::parse(Post(settings, EncodeFields(grant), stop), unreadable);
    if (!unreadable.empty()) // the error page of something on the way
        throw Failure("oauth_unreachable");
    const std::string& error = answer["error"].string_value();
    const std::string& description = answer["error_description"].string_value();
    if (error == "invalid_grant")
        throw InvalidGrant("oauth_refused", description);
    if (!error.empty())
        throw Failure("oauth_refused", description.empty() ? error : description);
    return answer;
}

} // namespace OAuth
