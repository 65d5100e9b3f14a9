#pragma once

#include "platform/mailwire/account/Config.h"
#include "platform/mailwire/imap/Pace.h"
#include "platform/mailwire/imap/Response.h"
#include "platform/mailwire/net/BootClock.h"
#include "platform/mailwire/net/Stream.h"
#include "platform/mailwire/record/Result.h"

#include <atomic>
#include <deque>
#include <memory>
#include <optional>
#include <set>
#include <span>

namespace Mailwire {

// What the server told when a folder was opened.
struct FolderState {
    uint32_t exists = 0;
    uint32_t uidNext = 0;
    uint32_t uidValidity = 0;
    uint64_t modSeq = 0; // rises with every change; 0 where the server doesn't count them

    bool operator==(const FolderState&) const = default;
};

// A signed-in IMAP connection. Belongs to one thread. Every operation throws a Failure; after one that isn't
// the server's refusal the session is broken and only good for being dropped.
class Session {
public:
    // Gets the data that a command brings, and then its success.
    using Listener = std::function<void(const Response&)>;

    Session(const ServerConfig& config, const Wake& wake);
    Session(const ServerConfig& config, std::unique_ptr<Stream> stream);
    ~Session();

    bool IsBroken() const { return m_fault.has_value(); }
    Fault GetFault() const { return static_cast<Fault>(m_fault->code); }
    void SetBroken(const Result& fault) { m_fault = fault; }
    // Ends the connection's use and throws.
    [[noreturn]] void Break(Fault fault, const std::string& message);
    bool Has(const std::string& capability) const { return m_capabilities.contains(capability); }
    std::size_t GetHelping() const { return m_pace.GetHelping(); } // the bytes to ask for at once

    void Run(const std::string& command, const Listener& listener = nullptr);
    // A command that goes on with the next piece each time the server asks for more.
    void RunInPieces(const std::vector<std::string>& pieces);
    // Sends commands that change nothing all at once, and with them the one that opens their folder where
    // that is needed. So the caller looks at the folder's UID validity before it believes what it got.
    void Read(const std::string& folder, const std::vector<std::string>& commands, const Listener& listener,
              const ResponseReader::Progress& progress = nullptr);
    // The same with a listener for each command.
    void ReadEach(const std::string& folder, const std::vector<std::pair<std::string, Listener>>& commands);
    void RunEach(const std::vector<std::pair<std::string, Listener>>& commands); // in the open folder, if any

    // Opens a folder by its name on the server, unless it is the open one.
    void Open(const std::string& folder);
    // Opens it in any case, so that the state is fresh.
    FolderState Reopen(const std::string& folder);
    void ForgetFolder() { m_folder.clear(); } // whichever is used next is opened anew
    // The same, where this mail may have come in since: a server shows a folder as it was when it was opened.
    void ExpectUid(uint32_t uid);
    unsigned GetNumber() const { return m_number; }           // no other of this run has it
    const std::string& GetFolder() const { return m_folder; } // the open one
    bool IsOpen(const std::string& folder) const { return folder == m_folder; }
    bool WasOpenedLast(const std::string& folder) const { return folder == m_lastFolder; }
    const FolderState& GetFolderState() const { return m_state; }
    uint32_t GetUidValidity() const { return m_state.uidValidity; }

    // For a command whose course the caller steers.
    void SendLine(std::string_view line);
    Response Receive(const ResponseReader::Progress& progress = nullptr);
    bool WaitForData(std::chrono::milliseconds limit); // false when none came in time
    // Whether what is received next has to come soon, as a living server answers it at once.
    void ExpectQuickAnswer(bool isQuick);

    // Finds out, at the price of a round trip, whether a connection that was not used for a while still
    // works. With `looksFirst` also whether one that was has been closed since.
    bool IsAlive(bool looksFirst);
    bool Answers(); // at that price, in any case

private:
    struct Pending {
        std::string tag;
        std::string text = {}; // of the command
        Listener listener = nullptr;
        std::function<void()> onSuccess = nullptr;
        bool mayFail = false;
    };

    bool Greet(); // true when the server needs no sign-in
    void RunInClear(const std::string& command);
    void Secure();
    void SignIn(const ServerConfig& config);
    std::vector<std::string> MakeSignIn(const ServerConfig& config) const;
    void RequireCapabilities();
    void NoteCapabilities(const Response& response);

    Pending& Queue(const std::string& command, Listener listener = nullptr);
    void QueueSelect(const std::string& folder);
    void Flush();
    void ProveFirst();
    void Finish(std::span<const std::string> pieces = {}, const ResponseReader::Progress& progress = nullptr);
    void Tell(const Response& response) const;
    std::optional<Result> Conclude(const Response& response, bool isAllWell);
    std::optional<Result> OnRefusal(const Response& refusal, const Pending& command, bool isFirst);

    static inline std::atomic<unsigned> m_lastNumber = 0;

    const unsigned m_number = ++m_lastNumber;
    const std::unique_ptr<Stream> m_stream;
    ResponseReader m_reader{*m_stream};
    std::string m_unsent;
    std::deque<Pending> m_pending;
    unsigned m_commandCount = 0;
    std::optional<Result> m_fault;
    bool m_isDismissed = false; // the server has said that it hangs up
    bool m_isSecure = false;
    std::set<std::string> m_capabilities;
    std::string m_folder;
    std::string m_lastFolder;
    FolderState m_state;
    bool m_tellsNextUid = false; // when a folder is opened
    Pace m_pace;
    BootClock::time_point m_lastUse;
};

} // namespace Mailwire
