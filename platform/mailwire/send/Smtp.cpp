#include "platform/mailwire/send/Smtp.h"

#include <curl/curl.h>

#include <algorithm>
#include <memory>

namespace Mailwire {

namespace {

constexpr long kConnectLimit = 30;
constexpr long kSilenceLimit = 60;
constexpr long kDeliveryLimit = 600; // a server may check a mail for long before it says yes

template <auto Free>
struct FreeWith {
    template <class Object>
    void operator()(Object* object) const {
        Free(object);
    }
};
using Curl = std::unique_ptr<CURL, FreeWith<curl_easy_cleanup>>;
using CurlUrl = std::unique_ptr<CURLU, FreeWith<curl_url_cleanup>>;
using CurlList = std::unique_ptr<curl_slist, FreeWith<curl_slist_free_all>>;

// The server's answers, of which the last refusal counts.
class Replies {
public:
    void Add(std::string_view line) {
        const int code = std::atoi(std::string(line.substr(0, 3)).c_str());
        const bool isLast = line.size() < 4 || line[3] != '-';
        line.remove_prefix(std::min<std::size_t>(line.size(), 4));
        m_lines.emplace_back(line.substr(0, line.find_last_not_of("\r\n") + 1));
        if (!isLast)
            return;
        if (code >= 400)
            m_refusal = RefusedBySmtp(code, m_lines);
        else if (code != 221) // the farewell
            m_refusal = Succeeded();
        m_lines.clear();
    }
    const Result& GetRefusal() const { return m_refusal; }

private:
    std::vector<std::string> m_lines;
    Result m_refusal;
};

struct Transfer {
    CURL* curl;
    std::string_view rest;
    std::size_t size;
    const OnSent& onSent;
    Replies replies;
};

std::size_t OnReply(char* line, std::size_t, std::size_t length, void* transfer) {
    static_cast<Transfer*>(transfer)->replies.Add({line, length});
    return length;
}

void LimitSilence(CURL* curl, long seconds) {
    curl_easy_setopt(curl, CURLOPT_SERVER_RESPONSE_TIMEOUT, seconds);
    curl_easy_setopt(curl, CURLOPT_LOW_SPEED_LIMIT, 1L);
    curl_easy_setopt(curl, CURLOPT_LOW_SPEED_TIME, seconds);
}

std::size_t ReadMessage(char* buffer, std::size_t, std::size_t size, void* data) {
    auto& transfer = *static_cast<Transfer*>(data);
    const std::size_t length = transfer.rest.copy(buffer, size);
    transfer.rest.remove_prefix(length);
    if (transfer.rest.empty())
        LimitSilence(transfer.curl, kDeliveryLimit);
    return length;
}

int OnTick(void* data, curl_off_t, curl_off_t, curl_off_t, curl_off_t) {
    const auto& transfer = *static_cast<Transfer*>(data);
    return transfer.onSent(transfer.size - transfer.rest.size()) ? 0 : 1;
}

// Empty when the address lacks something.
std::string MakeUrl(const ServerConfig& server) {
    const bool isIpv6 = server.host.find(':') != std::string::npos;
    const CurlUrl url(curl_url());
    curl_url_set(url.get(), CURLUPART_SCHEME, server.tls ? "smtps" : "smtp", 0);
    curl_url_set(url.get(), CURLUPART_PORT, std::to_string(server.port).c_str(), 0);
    curl_url_set(url.get(), CURLUPART_PATH, "/%5B127.0.0.1%5D", 0); // keeps this computer's name private
    char* text = nullptr;
    if (server.port == 0 ||
        curl_url_set(url.get(), CURLUPART_HOST, (isIpv6 ? "[" + server.host + "]" : server.host).c_str(),
                     0) != CURLUE_OK ||
        curl_url_get(url.get(), CURLUPART_URL, &text, 0) != CURLUE_OK)
        return {};
    return std::unique_ptr<char, FreeWith<curl_free>>(text).get();
}

void SetSignIn(CURL* curl, const ServerConfig& server) {
    curl_easy_setopt(curl, CURLOPT_USERNAME, server.email.c_str());
    if (server.oauth) {
        curl_easy_setopt(curl, CURLOPT_XOAUTH2_BEARER, server.password.c_str());
        curl_easy_setopt(curl, CURLOPT_LOGIN_OPTIONS, "AUTH=XOAUTH2");
    } else {
        curl_easy_setopt(curl, CURLOPT_PASSWORD, server.password.c_str());
    }
}

void SetSecurity(CURL* curl) {
    curl_easy_setopt(curl, CURLOPT_USE_SSL, static_cast<long>(CURLUSESSL_TRY));
    if (!GetTrustFile().empty())
        curl_easy_setopt(curl, CURLOPT_CAINFO, GetTrustFile().c_str());
}

void SetCallbacks(CURL* curl, Transfer& transfer) {
    curl_easy_setopt(curl, CURLOPT_HEADERFUNCTION, OnReply);
    curl_easy_setopt(curl, CURLOPT_HEADERDATA, &transfer);
    curl_easy_setopt(curl, CURLOPT_READFUNCTION, ReadMessage);
    curl_easy_setopt(curl, CURLOPT_READDATA, &transfer);
    curl_easy_setopt(curl, CURLOPT_XFERINFOFUNCTION, OnTick);
    curl_easy_setopt(curl, CURLOPT_XFERINFODATA, &transfer);
    curl_easy_setopt(curl, CURLOPT_NOPROGRESS, 0L);
}

CurlList MakeList(const std::vector<std::string>& texts) {
    CurlList list;
    for (const std::string& text : texts)
        list.reset(curl_slist_append(list.release(), text.c_str()));
    return list;
}

Fault FaultOf(CURLcode code) {
    switch (code) {
    case CURLE_COULDNT_RESOLVE_HOST:
    case CURLE_COULDNT_CONNECT:
        return Fault::Connect;
    case CURLE_SSL_CONNECT_ERROR:
    case CURLE_PEER_FAILED_VERIFICATION:
    case CURLE_SSL_CACERT_BADFILE:
    case CURLE_USE_SSL_FAILED:
        return Fault::Certificate;
    case CURLE_OPERATION_TIMEDOUT:
        return Fault::Timeout;
    case CURLE_ABORTED_BY_CALLBACK:
        return Fault::Stopped;
    case CURLE_WEIRD_SERVER_REPLY:
        return Fault::Unreadable;
    default:
        return Fault::Lost;
    }
}

} // namespace

Result SendBySmtp(const ServerConfig& server, const Envelope& envelope, std::string_view message,
                  const OnSent& onSent) {
    const std::string url = MakeUrl(server);
    if (url.empty())
        return Failed(Fault::Connect, "The mail server's address has no host or no port");
    const Curl curl(curl_easy_init());
    const CurlList recipients = MakeList(envelope.recipients);
    Transfer transfer{curl.get(), message, message.size(), onSent, {}};
    char error[CURL_ERROR_SIZE] = "";
    curl_easy_setopt(curl.get(), CURLOPT_URL, url.c_str());
    curl_easy_setopt(curl.get(), CURLOPT_PROXY, "");
    curl_easy_setopt(curl.get(), CURLOPT_NOSIGNAL, 1L);
    curl_easy_setopt(curl.get(), CURLOPT_ERRORBUFFER, error);
    curl_easy_setopt(curl.get(), CURLOPT_CONNECTTIMEOUT, kConnectLimit);
    curl_easy_setopt(curl.get(), CURLOPT_MAIL_FROM, envelope.sender.c_str());
    curl_easy_setopt(curl.get(), CURLOPT_MAIL_RCPT, recipients.get());
    curl_easy_setopt(curl.get(), CURLOPT_UPLOAD, 1L);
    curl_easy_setopt(curl.get(), CURLOPT_INFILESIZE_LARGE, static_cast<curl_off_t>(message.size()));
    LimitSilence(curl.get(), kSilenceLimit);
    SetSignIn(curl.get(), server);
    SetSecurity(curl.get());
    SetCallbacks(curl.get(), transfer);

    const CURLcode code = curl_easy_perform(curl.get());
    if (code == CURLE_OK)
        return Succeeded();
    if (const Result& refusal = transfer.replies.GetRefusal(); !refusal.IsSuccess())
        return refusal;
    if (code == CURLE_LOGIN_DENIED) // a refused token is answered without a number of its own
        return RefusedBySmtp(535, {"The mail server refuses the sign-in"});
    return Failed(FaultOf(code), *error ? error : curl_easy_strerror(code));
}

} // namespace Mailwire
