#include "platform/mailwire/send/Smtp.h"

#include "platform/mailwire/net/BootClock.h"

#include <curl/curl.h>
#include <linux/sockios.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <sys/socket.h>

#include <algorithm>
#include <chrono>
#include <memory>
#include <utility>

namespace Mailwire {

namespace {

using namespace std::chrono_literals;
using Clock = BootClock;

constexpr long kConnectLimit = 30;
constexpr std::size_t kMostLines = 500; // of one reply
constexpr auto kSilenceLimit = 60s;
constexpr auto kDeliveryLimit = 600s; // a server may check a mail for long before it says yes
constexpr auto kFarewellLimit = 5s;
constexpr auto kGreetingLimit = 10s;  // where it is a guess that the server begins in clear
constexpr auto kLastAnswerLimit = 8s; // for a mail that the server has when the program ends

template <auto Free>
struct FreeWith {
    template <class Object>
    void operator()(Object* object) const {
        Free(object);
    }
};
using CurlUrl = std::unique_ptr<CURLU, FreeWith<curl_url_cleanup>>;
using CurlList = std::unique_ptr<curl_slist, FreeWith<curl_slist_free_all>>;

// What has gone through of one message, and what the server said to it.
class Transfer {
public:
    Transfer(CURL* curl, std::string_view message, const OnSent& onSent, const OnHandover& onHandover)
        : m_curl(curl)
        , m_rest(message)
        , m_size(message.size())
        , m_onSent(onSent)
        , m_onHandover(onHandover) {
        curl_easy_getinfo(curl, CURLINFO_ACTIVESOCKET, &m_usedSocket);
    }

    void OnCommand(std::string_view line) {
        constexpr std::string_view kRecipient = "RCPT TO:<";
        m_recipient = line.starts_with(kRecipient)
                          ? line.substr(kRecipient.size(), line.rfind('>') - kRecipient.size())
                          : "";
        m_hasSignedIn = m_hasSignedIn || line.starts_with("AUTH ") || line.starts_with("MAIL ");
    }

    // False when the connection has to end at once.
    bool OnReply(std::string_view line) {
        const int code = std::atoi(std::string(line.substr(0, 3)).c_str());
        const bool isLast = line.size() < 4 || line[3] != '-';
        line.remove_prefix(std::min<std::size_t>(line.size(), 4));
        m_lines.emplace_back(line.substr(0, line.find_last_not_of("\r\n") + 1));
        if (!isLast)
            return m_lines.size() < kMostLines;
        const bool isRefusal = code >= 400;
        // One recipient ends the mail to all, and not every server says which.
        if (isRefusal && m_lines.back().find(m_recipient) == std::string::npos)
            m_lines.back() += " (" + m_recipient + ")";
        if (isRefusal)
            m_refusal = RefusedBySmtp(code, m_lines);
        else if (code != 221) // the farewell
            m_refusal = Succeeded();
        Wait(isRefusal || m_rest.empty() ? kFarewellLimit : kSilenceLimit);
        // Somebody who offers TLS and then refuses it may be after the password.
        const bool isTrap = std::exchange(m_isOfferingTls, Contains(m_lines, "STARTTLS")) && isRefusal;
        m_hasOfferedTls = m_hasOfferedTls || m_isOfferingTls;
        m_lines.clear();
        return !isTrap;
    }

    // The last byte goes alone, to leave as little time as possible in which a mail may be delivered or not.
    std::size_t Read(char* buffer, std::size_t size) {
        if (m_rest.size() == 1 && m_onHandover && (!AwaitArrival() || !m_onHandover()))
            return CURL_READFUNC_ABORT;
        const std::size_t length = m_rest.copy(buffer, std::min(size, std::max(m_rest.size(), 2ul) - 1));
        m_rest.remove_prefix(length);
        Wait(m_rest.empty() ? kDeliveryLimit : kSilenceLimit);
        return length;
    }

    std::size_t GetSize() const { return m_size; }
    bool HasBegun() const { return m_rest.size() < m_size; }
    bool IsOver() {
        if (IsSilent() || m_onSent(m_size - m_rest.size()))
            return IsSilent();
        if (m_rest.empty() && !std::exchange(m_isEnding, true))
            m_deadline = std::min(m_deadline, Clock::now() + kLastAnswerLimit);
        return !m_rest.empty();
    }
    bool IsSilent() const { return Clock::now() > m_deadline; }
    void OnSocket(curl_socket_t socket) { m_newSocket = socket; }
    void ExpectGreeting() { Wait(kGreetingLimit); }
    const Result& GetRefusal() const { return m_refusal; }
    bool HasSignedIn() const { return m_hasSignedIn; } // or tried to
    bool HasOfferedTls() const { return m_hasOfferedTls; }

private:
    // Until the other end has all that was written, or answers: on a slow line, seconds of it wait in this
    // computer. False when it won't arrive.
    bool AwaitArrival() {
        const curl_socket_t socket = GetSocket();
        int former = 0;
        for (int waiting = 0; ioctl(socket, SIOCOUTQ, &waiting) == 0 && waiting > 0; former = waiting) {
            if (waiting != former)
                Wait(kSilenceLimit);
            pollfd line{.fd = socket, .events = 0, .revents = 0};
            char word = 0;
            if (poll(&line, 1, 5) > 0) // it is broken
                m_deadline = {};
            else if (recv(socket, &word, 1, MSG_PEEK | MSG_DONTWAIT) > 0)
                return true; // the server refuses what it has, and may read no more
            if (IsOver())
                return false;
        }
        return true;
    }
    // The library tells it only between two mails. Of two new ones that were tried at once, the last may be
    // the one that was given up.
    curl_socket_t GetSocket() const {
        if (m_newSocket == CURL_SOCKET_BAD)
            return m_usedSocket;
        long port = 0;
        sockaddr_in6 own{}; // has its port where an IPv4 address has it
        socklen_t size = sizeof own;
        curl_easy_getinfo(m_curl, CURLINFO_LOCAL_PORT, &port);
        const bool isOpen = getsockname(m_newSocket, reinterpret_cast<sockaddr*>(&own), &size) == 0;
        return isOpen && ntohs(own.sin6_port) == port ? m_newSocket : CURL_SOCKET_BAD;
    }
    static bool Contains(const std::vector<std::string>& lines, const char* line) {
        return std::find(lines.begin(), lines.end(), line) != lines.end();
    }
    void Wait(std::chrono::seconds limit) { m_deadline = Clock::now() + limit; }

    CURL* const m_curl;
    curl_socket_t m_usedSocket = CURL_SOCKET_BAD; // for the mail before
    curl_socket_t m_newSocket = CURL_SOCKET_BAD;
    std::string_view m_rest;
    const std::size_t m_size;
    const OnSent& m_onSent;
    const OnHandover& m_onHandover;
    std::vector<std::string> m_lines;
    std::string m_recipient; // whom the last command has named
    bool m_hasSignedIn = false;
    bool m_isOfferingTls = false;
    bool m_hasOfferedTls = false;
    bool m_isEnding = false;
    Result m_refusal; // the last one, unless the server did what was asked next
    Clock::time_point m_deadline = Clock::now() + kSilenceLimit;
};

std::size_t OnReply(char* line, std::size_t, std::size_t length, void* transfer) {
    return static_cast<Transfer*>(transfer)->OnReply({line, length}) ? length : 0;
}

int OnDebug(CURL*, curl_infotype type, char* data, std::size_t length, void* transfer) {
    if (type == CURLINFO_HEADER_OUT)
        static_cast<Transfer*>(transfer)->OnCommand({data, length});
    return 0;
}

std::size_t ReadMessage(char* buffer, std::size_t, std::size_t size, void* transfer) {
    return static_cast<Transfer*>(transfer)->Read(buffer, size);
}

int OnTick(void* transfer, curl_off_t, curl_off_t, curl_off_t, curl_off_t) {
    return static_cast<Transfer*>(transfer)->IsOver() ? 1 : 0;
}

int OnSocket(void* transfer, curl_socket_t socket, curlsocktype) {
    static_cast<Transfer*>(transfer)->OnSocket(socket);
    return CURL_SOCKOPT_OK;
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
        // Left to itself the library picks a method that needs more than a password, and tries no other.
        curl_easy_setopt(curl, CURLOPT_LOGIN_OPTIONS, "AUTH=PLAIN;AUTH=LOGIN");
    }
}

void SetSecurity(CURL* curl, const ServerConfig& server) {
    curl_easy_setopt(curl, CURLOPT_SSLVERSION, static_cast<long>(CURL_SSLVERSION_TLSv1_2)); // at least
    curl_easy_setopt(curl, CURLOPT_USE_SSL,
                     static_cast<long>(MustBeSecure(server) ? CURLUSESSL_ALL : CURLUSESSL_TRY));
    if (!GetTrustFile().empty()) { // instead of the system's, which would be read for each mail
        curl_easy_setopt(curl, CURLOPT_CAINFO, GetTrustFile().c_str());
        curl_easy_setopt(curl, CURLOPT_CAPATH, nullptr);
    }
}

void SetCallbacks(CURL* curl, Transfer& transfer) {
    curl_easy_setopt(curl, CURLOPT_HEADERFUNCTION, OnReply);
    curl_easy_setopt(curl, CURLOPT_HEADERDATA, &transfer);
    curl_easy_setopt(curl, CURLOPT_READFUNCTION, ReadMessage);
    curl_easy_setopt(curl, CURLOPT_READDATA, &transfer);
    curl_easy_setopt(curl, CURLOPT_XFERINFOFUNCTION, OnTick);
    curl_easy_setopt(curl, CURLOPT_XFERINFODATA, &transfer);
    curl_easy_setopt(curl, CURLOPT_NOPROGRESS, 0L);
    curl_easy_setopt(curl, CURLOPT_SOCKOPTFUNCTION, OnSocket);
    curl_easy_setopt(curl, CURLOPT_SOCKOPTDATA, &transfer);
    curl_easy_setopt(curl, CURLOPT_DEBUGFUNCTION, OnDebug); // the only one to hear of the commands
    curl_easy_setopt(curl, CURLOPT_DEBUGDATA, &transfer);
    curl_easy_setopt(curl, CURLOPT_VERBOSE, 1L);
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
    case CURLE_OPERATION_TIMEDOUT: // for a silence after that see Transfer
        return Fault::Connect;
    case CURLE_SSL_CONNECT_ERROR:
    case CURLE_PEER_FAILED_VERIFICATION:
    case CURLE_SSL_CACERT_BADFILE:
    case CURLE_USE_SSL_FAILED:
        return Fault::Certificate;
    case CURLE_WEIRD_SERVER_REPLY:
        return Fault::Unreadable;
    default:
        return Fault::Lost;
    }
}

Result Perform(CURL* curl, const ServerConfig& server, const Envelope& envelope, Transfer& transfer) {
    const std::string url = MakeUrl(server);
    if (url.empty())
        return Failed(Fault::Connect, "The mail server's address has no host or no port");
    const CurlList recipients = MakeList(envelope.recipients);
    char error[CURL_ERROR_SIZE] = "";
    curl_easy_setopt(curl, CURLOPT_URL, url.c_str());
    curl_easy_setopt(curl, CURLOPT_PROXY, "");
    curl_easy_setopt(curl, CURLOPT_NOSIGNAL, 1L);
    curl_easy_setopt(curl, CURLOPT_ERRORBUFFER, error);
    curl_easy_setopt(curl, CURLOPT_CONNECTTIMEOUT, kConnectLimit);
    curl_easy_setopt(curl, CURLOPT_MAIL_FROM, envelope.sender.c_str());
    curl_easy_setopt(curl, CURLOPT_MAIL_RCPT, recipients.get());
    curl_easy_setopt(curl, CURLOPT_UPLOAD, 1L);
    curl_easy_setopt(curl, CURLOPT_INFILESIZE_LARGE, static_cast<curl_off_t>(transfer.GetSize()));
    curl_easy_setopt(curl, CURLOPT_SERVER_RESPONSE_TIMEOUT, 2L * kDeliveryLimit.count());
    SetSignIn(curl, server);
    SetSecurity(curl, server);
    SetCallbacks(curl, transfer);

    const CURLcode code = curl_easy_perform(curl);
    curl_easy_reset(curl); // the connection stays, the pointers into this function go
    if (code == CURLE_OK) {
        if (server.tls || transfer.HasOfferedTls())
            NoteSecureLine(GetAddress(server));
        return Succeeded();
    }
    if (code == CURLE_SSL_CONNECT_ERROR && server.tls) {
        // Port 587 begins in clear, and many instructions call that "SSL", too.
        ServerConfig beginsInClear = server;
        beginsInClear.tls = false;
        beginsInClear.demandsTls = true;
        transfer.ExpectGreeting();
        const Result result = Perform(curl, beginsInClear, envelope, transfer);
        if (transfer.HasBegun() || !transfer.IsSilent())
            return result;
    }
    // Before TLS stands, anybody on the line could speak to the person in the server's name.
    if (!transfer.GetRefusal().IsSuccess() && MustBeSecure(server) && !transfer.HasSignedIn())
        return Failed(Fault::Certificate, "The mail server refuses a secure connection");
    if (!transfer.GetRefusal().IsSuccess())
        return transfer.GetRefusal();
    if (code == CURLE_LOGIN_DENIED) // a refused token is answered without a number of its own
        return RefusedBySmtp(535, {"The mail server refuses the sign-in"});
    if (code == CURLE_ABORTED_BY_CALLBACK)
        return transfer.IsSilent() ? Failed(Fault::Timeout, "The mail server does not answer")
                                   : Failed(Fault::Stopped, "Stopped");
    return Failed(FaultOf(code), *error ? error : curl_easy_strerror(code));
}

// The farewell still goes out, but its answer is not waited for.
void HangUp(CURL* curl) {
    curl_socket_t socket = CURL_SOCKET_BAD;
    if (curl_easy_getinfo(curl, CURLINFO_ACTIVESOCKET, &socket) == CURLE_OK && socket != CURL_SOCKET_BAD)
        shutdown(socket, SHUT_RD);
    curl_easy_cleanup(curl);
}

} // namespace

Result SmtpLine::Send(const ServerConfig& server, const Envelope& envelope, std::string_view message,
                      const OnSent& onSent, const OnHandover& onHandover) {
    ++m_sendCount;
    if (std::exchange(m_server, server) != server)
        Close();
    for (;;) {
        const bool isUsed = m_connection != nullptr;
        if (!isUsed)
            m_connection = {curl_easy_init(), HangUp};
        Transfer transfer(m_connection.get(), message, onSent, onHandover);
        const Result result = Perform(m_connection.get(), server, envelope, transfer);
        if (result.IsSuccess())
            return result;
        Close();
        // A server takes only so many mails on one connection. Nothing that it may have got is sent again.
        if (!isUsed || transfer.HasBegun() || transfer.IsOver())
            return result;
    }
}

} // namespace Mailwire
