#pragma once

#include "platform/mailwire/account/Config.h"
#include "platform/mailwire/imap/ReplyGuard.h"
#include "platform/mailwire/net/Stream.h"
#include "platform/mailwire/record/Result.h"

#include <libetpan/mailimap.h>

#include <memory>
#include <optional>
#include <set>

namespace Mailwire {

// What the server told when a folder was opened.
struct FolderState {
    uint32_t exists = 0;
    uint32_t uidNext = 0;
    uint32_t uidValidity = 0;
};

// A signed-in IMAP connection. Belongs to one thread. Every operation throws a Failure; after one that isn't
// the server's refusal the session is broken and only good for being dropped.
class Session {
public:
    Session(const ServerConfig& config, const Wake& wake);
    ~Session();

    mailimap* Get() const { return m_imap.get(); }
    Stream& GetStream() { return m_stream; }
    bool IsBroken() const { return m_fault.has_value(); }
    Fault GetFault() const { return static_cast<Fault>(m_fault->code); }
    void SetBroken(const Result& fault) { m_fault = fault; }
    bool Has(const std::string& capability) const { return m_capabilities.contains(capability); }

    // Throws what the outcome of a library call means.
    void Check(int outcome);
    // Ends the connection's use and throws.
    [[noreturn]] void Break(Fault fault, const std::string& message);

    // Opens a folder by its name on the server, unless it is the open one.
    void Open(const std::string& folder);
    // Opens it in any case, so that the state is fresh.
    FolderState Reopen(const std::string& folder);
    bool IsOpen(const std::string& folder) const { return folder == m_folder; }
    uint32_t GetUidValidity() const { return m_uidValidity; }

    // Finds out, at the price of a round trip, whether a connection that was not used for a while still
    // works.
    bool IsAlive();

private:
    struct Free {
        void operator()(mailimap* imap) const { mailimap_free(imap); }
    };

    static ssize_t ReadStream(mailstream_low* low, void* buffer, size_t size);
    static ssize_t WriteStream(mailstream_low* low, const void* data, size_t size);
    static mailstream_low_driver* Driver();

    void Greet();
    void SecureIfOffered();
    void SignIn(const ServerConfig& config);
    void ReadCapabilities();
    Result RefusalOfLastCommand() const;

    Stream m_stream;
    ReplyGuard m_guard;
    std::optional<Result> m_fault;
    std::unique_ptr<mailimap, Free> m_imap;
    std::set<std::string> m_capabilities;
    std::string m_folder;
    uint32_t m_uidValidity = 0;
    std::chrono::steady_clock::time_point m_lastUse;
};

} // namespace Mailwire
