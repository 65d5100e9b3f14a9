#include "platform/mailwire/imap/Session.h"

#include <glib.h>

#include <algorithm>
#include <cstdlib>

namespace Mailwire {

namespace {

using namespace std::chrono_literals;

constexpr std::size_t kBufferSize = 64 << 10;
constexpr auto kTrustedIdleTime = 30s;
constexpr auto kProbeLimit = 10s;
constexpr auto kFarewellLimit = 1s;

bool IsSafe(const std::string& text) {
    return text.find_first_of(std::string("\r\n\0", 3)) == std::string::npos;
}

bool IsAscii(const std::string& text) {
    return std::all_of(text.begin(), text.end(), [](unsigned char c) { return c < 128; });
}

std::string Base64(const std::string& bytes) {
    const std::unique_ptr<char, void (*)(void*)> text(
        g_base64_encode(reinterpret_cast<const guchar*>(bytes.data()), bytes.size()), g_free);
    return text.get();
}

std::string Text(const char* text) {
    return text ? text : "";
}

} // namespace

Session::Session(const ServerConfig& config, const Wake& wake)
    : m_stream(config.host, config.port, wake)
    , m_imap(mailimap_new(0, nullptr)) {
    if (config.tls)
        m_stream.StartTls();
    Greet();
    if (!config.tls)
        SecureIfOffered();
    SignIn(config);
    ReadCapabilities();
    m_lastUse = std::chrono::steady_clock::now();
}

Session::~Session() {
    m_stream.HurryUp(kFarewellLimit); // the library says goodbye and waits for the answer
}

// The library asks for the connection's end with -1; a 0 would make it ask again for ever.
ssize_t Session::ReadStream(mailstream_low* low, void* buffer, size_t size) {
    auto* self = static_cast<Session*>(low->data);
    if (self->m_fault)
        return -1;
    try {
        const std::size_t length = self->m_stream.Read(buffer, size);
        if (self->m_guard.Accept(static_cast<const char*>(buffer), length))
            return static_cast<ssize_t>(length);
        self->m_fault = Failed(Fault::Unreadable, "The mail server sent an unreasonable reply");
    } catch (const Failure& failure) {
        self->m_fault = failure.GetResult();
    }
    return -1;
}

ssize_t Session::WriteStream(mailstream_low* low, const void* data, size_t size) {
    auto* self = static_cast<Session*>(low->data);
    if (self->m_fault)
        return -1;
    try {
        self->m_stream.Write(data, size);
        return static_cast<ssize_t>(size);
    } catch (const Failure& failure) {
        self->m_fault = failure.GetResult();
        return -1;
    }
}

mailstream_low_driver* Session::Driver() {
    using Cancel = struct mailstream_cancel;
    static mailstream_low_driver driver = {
        .mailstream_read = ReadStream,
        .mailstream_write = WriteStream,
        .mailstream_close = [](mailstream_low*) { return 0; },
        .mailstream_get_fd =
            [](mailstream_low* low) { return static_cast<Session*>(low->data)->m_stream.GetSocket(); },
        .mailstream_free = [](mailstream_low* low) { std::free(low); },
        .mailstream_cancel = [](mailstream_low*) {},
        .mailstream_get_cancel = [](mailstream_low*) { return static_cast<Cancel*>(nullptr); },
        .mailstream_get_certificate_chain = [](mailstream_low*) { return static_cast<carray*>(nullptr); },
        .mailstream_setup_idle = [](mailstream_low*) { return -1; },
        .mailstream_unsetup_idle = [](mailstream_low*) { return -1; },
        .mailstream_interrupt_idle = [](mailstream_low*) { return -1; },
    };
    return &driver;
}

void Session::Greet() {
    mailstream* stream = mailstream_new(mailstream_low_new(this, Driver()), kBufferSize);
    Check(mailimap_connect(Get(), stream));
    ReadCapabilities();
}

void Session::SecureIfOffered() {
    if (!Has("STARTTLS"))
        return;
    const int outcome = mailimap_starttls(Get());
    if (Get()->imap_stream->read_buffer_len > 0) // sent by somebody between us and the server
        Break(Fault::Certificate, "The mail server spoke before the connection was secure");
    Check(outcome);
    m_stream.StartTls();
    ReadCapabilities();
}

void Session::SignIn(const ServerConfig& config) {
    if (!IsSafe(config.email) || !IsSafe(config.password))
        throw Failure(Refused(Refusal::Layer, "The name or password holds a line break"));
    if (Get()->imap_state == MAILIMAP_STATE_AUTHENTICATED)
        return;
    if (config.oauth) {
        Check(mailimap_oauth2_authenticate(Get(), config.email.c_str(), config.password.c_str()));
        return;
    }
    const bool simple = !Has("LOGINDISABLED") && IsAscii(config.email) && IsAscii(config.password);
    if (simple || !Has("AUTH=PLAIN") || !Has("SASL-IR")) {
        Check(mailimap_login(Get(), config.email.c_str(), config.password.c_str()));
        return;
    }
    const std::string secret = '\0' + config.email + '\0' + config.password;
    Check(mailimap_custom_command(Get(), ("AUTHENTICATE PLAIN " + Base64(secret)).c_str()));
    Get()->imap_state = MAILIMAP_STATE_AUTHENTICATED;
}

void Session::ReadCapabilities() {
    mailimap_capability_data* data = nullptr;
    Check(mailimap_capability(Get(), &data));
    m_capabilities.clear();
    for (clistiter* i = clist_begin(data->cap_list); i; i = clist_next(i)) {
        const auto* capability = static_cast<struct mailimap_capability*>(clist_content(i));
        std::string name = capability->cap_type == MAILIMAP_CAPABILITY_AUTH_TYPE
                               ? "AUTH=" + Text(capability->cap_data.cap_auth_type)
                               : Text(capability->cap_data.cap_name);
        std::transform(name.begin(), name.end(), name.begin(),
                       [](unsigned char c) { return std::toupper(c); });
        m_capabilities.insert(name);
    }
    mailimap_capability_data_free(data);
}

void Session::Check(int outcome) {
    m_lastUse = std::chrono::steady_clock::now();
    if (m_fault)
        throw Failure(*m_fault);
    switch (outcome) {
    case MAILIMAP_NO_ERROR:
    case MAILIMAP_NO_ERROR_AUTHENTICATED:
    case MAILIMAP_NO_ERROR_NON_AUTHENTICATED:
        return;
    case MAILIMAP_ERROR_STREAM:
    case MAILIMAP_ERROR_FATAL: // the server said BYE
    case MAILIMAP_ERROR_DONT_ACCEPT_CONNECTION:
    case MAILIMAP_ERROR_CONNECTION_REFUSED:
        Break(Fault::Lost, "The mail server closed the connection");
    case MAILIMAP_ERROR_PARSE: // every later reply would be taken for that of another command
    case MAILIMAP_ERROR_PROTOCOL:
    case MAILIMAP_ERROR_MEMORY:
    case MAILIMAP_ERROR_BAD_STATE:
    case MAILIMAP_ERROR_INVAL:
        Break(Fault::Unreadable, "The mail server's reply is unreadable");
    default:
        throw Failure(RefusalOfLastCommand());
    }
}

void Session::Break(Fault fault, const std::string& message) {
    m_fault = Failed(fault, message);
    throw Failure(*m_fault);
}

Result Session::RefusalOfLastCommand() const {
    std::string textCode;
    if (const mailimap_response_info* info = Get()->imap_response_info)
        textCode = info->rsp_alert ? "ALERT" : Text(info->rsp_atom);
    return Refused(m_guard.WasBad() ? Refusal::Bad : Refusal::No, Text(Get()->imap_response), textCode);
}

void Session::Open(const std::string& folder) {
    if (folder != m_folder)
        Reopen(folder);
}

FolderState Session::Reopen(const std::string& folder) {
    m_folder.clear();
    Check(mailimap_select(Get(), folder.c_str()));
    const mailimap_selection_info* info = Get()->imap_selection_info;
    m_folder = folder;
    m_uidValidity = info->sel_uidvalidity;
    return {info->sel_exists, info->sel_uidnext, info->sel_uidvalidity};
}

bool Session::IsAlive() {
    if (std::chrono::steady_clock::now() - m_lastUse < kTrustedIdleTime)
        return !IsBroken();
    try {
        m_stream.HurryUp(kProbeLimit);
        Check(mailimap_noop(Get()));
        m_stream.HurryUp({});
        return true;
    } catch (const Failure&) {
        return false;
    }
}

} // namespace Mailwire
