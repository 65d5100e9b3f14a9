#include "platform/mailwire/imap/Session.h"

#include "platform/mailwire/imap/Refusal.h"

#include <algorithm>
#include <utility>

namespace Mailwire {

namespace {

using namespace std::chrono_literals;
using Clock = BootClock;

constexpr auto kTrustedIdleTime = 10s;
constexpr auto kFreshIdleTime = 2s;
constexpr auto kProbeLimit = 5s;
constexpr auto kFarewellLimit = 1s;
constexpr std::size_t kMostData = 128 << 20; // bytes of an answer, without mails; no mailbox has so many

void ReadNumberCode(const Response& response, std::string_view name, auto& number) {
    std::string_view code = response.GetCode();
    if (Value::Take(code).Is(name))
        number = Value::Take(code).GetLongNumber().value_or(0);
}

} // namespace

Session::~Session() {
    if (IsBroken()) {
        m_stream->Abandon();
        return;
    }
    try {
        m_stream->HurryUp(kFarewellLimit);
        SendLine("end LOGOUT");
    } catch (const Failure&) { // it is gone anyway
    }
}

void Session::Break(Fault fault, const std::string& message) {
    m_fault = Failed(fault, message);
    throw Failure(*m_fault);
}

void Session::Run(const std::string& command, const Listener& listener) {
    Queue(command, listener);
    Finish();
}

void Session::RunInPieces(const std::vector<std::string>& pieces) {
    Queue(pieces.front());
    Finish(std::span(pieces).subspan(1));
}

void Session::Read(const std::string& folder, const std::vector<std::string>& commands,
                   const Listener& listener, const ResponseReader::Progress& progress) {
    if (!IsOpen(folder))
        QueueSelect(folder);
    for (const std::string& command : commands)
        Queue(command, listener);
    Finish({}, progress);
}

void Session::ReadEach(const std::string& folder,
                       const std::vector<std::pair<std::string, Listener>>& commands) {
    if (!IsOpen(folder))
        QueueSelect(folder);
    RunEach(commands);
}

void Session::RunEach(const std::vector<std::pair<std::string, Listener>>& commands) {
    for (const auto& [command, listener] : commands)
        Queue(command, listener);
    Finish();
}

void Session::Open(const std::string& folder) {
    if (!IsOpen(folder))
        Reopen(folder);
}

FolderState Session::Reopen(const std::string& folder) {
    QueueSelect(folder);
    Finish();
    return m_state;
}

// Those that keep the next UID to themselves also say yes to changes in an open folder that has gone since.
void Session::ExpectUid(uint32_t uid) {
    if (!m_tellsNextUid || uid >= m_state.uidNext)
        ForgetFolder();
}

Session::Pending& Session::Queue(const std::string& command, Listener listener) {
    const std::string tag = "z" + std::to_string(++m_commandCount);
    m_unsent += tag + " " + command + "\r\n";
    return m_pending.emplace_back(Pending{tag, command, std::move(listener)});
}

// A folder whose size was not told would pass for an empty one.
void Session::QueueSelect(const std::string& folder) {
    const auto isCounted = std::make_shared<bool>(false);
    if (!m_tellsNextUid) // some do so only when asked for the status; what comes in meanwhile counts as new
        Queue("STATUS " + Quote(folder) + " (UIDNEXT)", [this](const Response& response) {
            const std::string_view rest = response.kind.Is("STATUS") ? response.rest : "";
            std::string_view items = rest.substr(std::min(rest.rfind('('), rest.size()));
            if (const std::vector<Value> item = Value::Take(items).GetItems(); item.size() == 2)
                m_state.uidNext = item[1].GetNumber().value_or(0);
        }).mayFail = true;
    const std::string options = Has("CONDSTORE") ? " (CONDSTORE)" : "";
    Pending& select = Queue("SELECT " + Quote(folder) + options, [this, isCounted](const Response& response) {
        if (response.kind.Is("EXISTS")) {
            m_state.exists = response.number;
            *isCounted = true;
        } else if (response.kind.Is("OK")) {
            m_tellsNextUid |= response.GetCode().starts_with("UIDNEXT ");
            ReadNumberCode(response, "UIDNEXT", m_state.uidNext);
            ReadNumberCode(response, "UIDVALIDITY", m_state.uidValidity);
            ReadNumberCode(response, "HIGHESTMODSEQ", m_state.modSeq);
        }
    });
    select.onSuccess = [this, isCounted, folder] {
        if (!*isCounted)
            Break(Fault::Unreadable, "The mail server does not tell the folder's size");
        m_folder = m_lastFolder = folder;
    };
    m_state = {};
    ForgetFolder();
}

void Session::SendLine(std::string_view line) {
    m_unsent.append(line).append("\r\n");
    Flush();
}

void Session::Flush() {
    const std::string bytes = std::exchange(m_unsent, {});
    if (m_fault)
        throw Failure(*m_fault);
    try {
        m_stream->Write(bytes.data(), bytes.size());
    } catch (const Failure& failure) {
        m_fault = failure.GetResult();
        throw;
    }
}

// Some servers say BYE first and then why they refuse the command.
Response Session::Receive(const ResponseReader::Progress& progress) {
    if (m_fault)
        throw Failure(*m_fault);
    try {
        const Response response = m_reader.Read(progress);
        if (response.IsData() && response.kind.Is("BYE")) {
            m_isDismissed = true;
            m_stream->HurryUp(kFarewellLimit);
        }
        NoteCapabilities(response);
        return response;
    } catch (const Failure& failure) {
        if (m_isDismissed)
            Break(Fault::Lost, "The mail server closed the connection");
        m_fault = failure.GetResult();
        throw;
    }
}

bool Session::WaitForData(std::chrono::milliseconds limit) {
    try {
        return m_reader.HasUnread() || m_isDismissed || m_stream->WaitForData(limit);
    } catch (const Failure& failure) {
        m_fault = failure.GetResult();
        throw;
    }
}

// A command may take its time, and its silence is no sign of a dead line. So the server is first asked for
// what it answers at once, in the same breath. Some answer that last, so what they tell before is for the
// command.
void Session::ProveFirst() {
    const std::string tag = "z" + std::to_string(++m_commandCount);
    m_unsent.insert(0, tag + " NOOP\r\n");
    m_pending.push_back({.tag = tag, .mayFail = true});
    ExpectQuickAnswer(true);
}

// Reads until every command is answered, and then throws the first refusal.
void Session::Finish(std::span<const std::string> pieces, const ResponseReader::Progress& progress) {
    const auto begin = Clock::now();
    const std::size_t received = m_reader.GetReceived();
    std::optional<Result> refusal;
    std::size_t dataLength = 0;
    bool isInDoubt = m_reader.IsSignedIn() && begin - m_lastUse >= kFreshIdleTime;
    try {
        if (isInDoubt)
            ProveFirst();
        Flush();
        while (!m_pending.empty()) {
            const Response response = Receive(progress);
            if (std::exchange(isInDoubt, false) && !m_isDismissed)
                ExpectQuickAnswer(false);
            if (response.IsData()) {
                dataLength += response.kind.Is("FETCH") ? 0 : response.rest.size();
                if (dataLength > kMostData)
                    Break(Fault::Unreadable, "The mail server's answer has no end");
                Tell(response);
            } else if (response.tag.starts_with('+') && !pieces.empty()) {
                SendLine(pieces.front());
                pieces = pieces.subspan(1);
            } else if (auto refused = Conclude(response, !refusal); !refusal) {
                refusal = std::move(refused);
            }
        }
    } catch (...) {
        m_pending.clear();
        if (!m_fault) // what is still to come would be taken for the answer to another command
            m_fault = Failed(Fault::Unreadable, "The mail server's reply is unreadable");
        throw;
    }
    m_lastUse = Clock::now();
    m_pace.OnExchange(m_lastUse - begin, m_reader.GetReceived() - received);
    if (m_isDismissed)
        m_fault = Failed(Fault::Lost, "The mail server closed the connection");
    if (refusal)
        throw Failure(*refusal);
}

// A server may search for several commands at a time, and names the one that it has found something for.
void Session::Tell(const Response& response) const {
    auto command = m_pending.begin();
    if (std::string_view rest = response.rest; response.kind.Is("ESEARCH")) {
        const std::vector<Value> correlator = Value::Take(rest).GetItems();
        if (correlator.size() == 2 && correlator[0].Is("TAG"))
            command = std::ranges::find(m_pending, correlator[1].GetText(), &Pending::tag);
    }
    if (command != m_pending.end() && command->listener)
        command->listener(response);
}

// A line that answers no command is the rest of a reply that the server has written badly.
std::optional<Result> Session::Conclude(const Response& response, bool isAllWell) {
    const auto found = std::ranges::find(m_pending, response.tag, &Pending::tag);
    if (found == m_pending.end())
        return std::nullopt;
    const Pending command = std::move(*found);
    m_pending.erase(found);
    if (!response.IsStatus())
        Break(Fault::Unreadable, "The mail server's reply is unreadable");
    if (!response.kind.Is("OK"))
        return OnRefusal(response, command, isAllWell);
    if (command.listener)
        command.listener(response);
    if (command.onSuccess)
        command.onSuccess();
    return std::nullopt;
}

// Where a folder can't be opened, servers refuse what was asked of it as well, and blame the session's state.
std::optional<Result> Session::OnRefusal(const Response& refusal, const Pending& command, bool isFirst) {
    const std::string named = command.text + ' ' + m_lastFolder;
    if (isFirst && m_reader.IsSignedIn() && TellsOfLostSession(refusal, named))
        Break(Fault::Lost, ReadStatusText(refusal));
    return command.mayFail ? std::nullopt : std::optional(ReadRefusal(refusal, named));
}

void Session::ExpectQuickAnswer(bool isQuick) {
    m_stream->HurryUp(isQuick ? std::optional<std::chrono::milliseconds>(kProbeLimit) : std::nullopt);
}

bool Session::IsAlive(bool looksFirst) {
    try {
        // What a server says unasked may be its farewell. An answer that is still to be read is none.
        const bool mayBeGone = looksFirst && m_pending.empty() && WaitForData(0ms);
        return Clock::now() - m_lastUse < kTrustedIdleTime && !mayBeGone ? !IsBroken() : Answers();
    } catch (const Failure&) {
        return false;
    }
}

bool Session::Answers() {
    try {
        m_lastUse = {}; // so that the answer has to come soon
        Finish();
        return !IsBroken();
    } catch (const Failure&) {
        return false;
    }
}

} // namespace Mailwire
