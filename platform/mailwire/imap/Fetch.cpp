#include "platform/mailwire/imap/Fetch.h"

#include "platform/mailwire/imap/Session.h"
#include "platform/mailwire/mime/MailReading.h"

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <strings.h>

namespace Mailwire {

namespace {

using json11::Json;

constexpr const char* kHeaderItems =
    "FLAGS INTERNALDATE BODYSTRUCTURE BODY.PEEK[HEADER.FIELDS (Message-ID Date "
    "From To Cc Bcc Reply-To Subject References In-Reply-To X-Zorvan-Guid)]";

constexpr std::size_t kMostUnasked = 128 << 20; // bytes, in one answer

void ReadFlags(const Value& list, FetchedMail& mail) {
    int word = 0;
    mail.isDeleted = false;
    for (const Value& flag : list.GetItems()) {
        word |= flag.Is("\\Seen") ? 1 : flag.Is("\\Answered") ? 2 : flag.Is("\\Flagged") ? 4 : 0;
        mail.isDeleted |= flag.Is("\\Deleted");
    }
    mail.flags = word;
}

constexpr const char* kMonths[] = {"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                   "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};

// As in "26-Dec-2026 10:00:00 +0100"; 0 for anything else.
int ReadDate(const std::string& text) {
    std::tm time{};
    char month[4] = "";
    int zone = 0;
    if (std::sscanf(text.c_str(), "%2d-%3s-%4d %2d:%2d:%2d %5d", &time.tm_mday, month, &time.tm_year,
                    &time.tm_hour, &time.tm_min, &time.tm_sec, &zone) < 6)
        return 0;
    while (time.tm_mon < 12 && strcasecmp(kMonths[time.tm_mon], month) != 0)
        ++time.tm_mon;
    time.tm_year -= 1900;
    return time.tm_mon < 12 ? static_cast<int>(timegm(&time) - zone / 100 * 3600 - zone % 100 * 60) : 0;
}

void ReadItem(const Value& name, const Value& value, FetchedMail& mail) {
    if (name.Is("FLAGS") && value.IsList())
        ReadFlags(value, mail);
    else if (name.Is("INTERNALDATE"))
        mail.date = ReadDate(value.GetText());
    else if (name.Is("RFC822.SIZE"))
        mail.size = value.GetNumber().value_or(0);
    else if (name.Is("BODYSTRUCTURE"))
        mail.structure = value.GetWritten();
    else if (name.Is("X-GM-MSGID"))
        mail.gmailMessage = value.GetText();
    else if (name.Is("X-GM-THRID"))
        mail.gmailThread = value.GetText();
    else if (value.IsString() && name.GetWritten().ends_with(']'))
        mail.section = value.GetText();
}

// Replies name a mail by its place in the folder, which changes as others are removed, and only one of them
// has to tell its UID. Without a list of those that are wanted, all are that have told theirs.
class Collector {
public:
    explicit Collector(const Uids* wanted) : m_wanted(wanted) {}

    void Take(const Response& response) {
        if (response.kind.Is("FETCH"))
            OnFetch(response);
        else if (response.kind.Is("EXPUNGE"))
            OnExpunge(response.number);
    }

    std::map<uint32_t, FetchedMail> Finish() {
        std::map<uint32_t, FetchedMail> mails;
        for (auto& [place, mail] : m_mails) {
            if (m_wanted ? IsNamed(mail) : mail.uid != 0)
                mails.emplace_hint(mails.end(), mail.uid, std::move(mail));
        }
        return mails;
    }

private:
    bool IsNamed(const FetchedMail& mail) const {
        return m_wanted && std::ranges::binary_search(*m_wanted, mail.uid);
    }

    void OnFetch(const Response& response) {
        std::string_view rest = response.rest;
        const std::vector<Value> items = Value::Take(rest).GetItems();
        FetchedMail& mail = m_mails[response.number];
        for (std::size_t i = 0; i + 1 < items.size(); i += 2) {
            if (!items[i].Is("UID"))
                continue;
            const uint32_t uid = items[i + 1].GetNumber().value_or(0);
            if (mail.uid != 0 && mail.uid != uid)
                mail = {};
            mail.uid = uid;
        }
        if (!IsNamed(mail))
            CountUnasked(response.rest.size());
        if (m_wanted && mail.uid != 0 && !IsNamed(mail)) {
            m_mails.erase(response.number);
            return;
        }
        for (std::size_t i = 0; i + 1 < items.size(); i += 2)
            ReadItem(items[i], items[i + 1], mail);
    }

    // One reply may be as large as it likes: its UID can follow.
    void CountUnasked(std::size_t length) {
        if (m_unasked > kMostUnasked)
            throw Failure(Fault::Unreadable, "The mail server goes on sending what nobody has asked for");
        m_unasked += length;
    }

    void OnExpunge(uint32_t place) {
        m_mails.erase(place);
        for (auto next = m_mails.upper_bound(place); next != m_mails.end();) {
            auto moved = m_mails.extract(next++);
            --moved.key();
            m_mails.insert(next, std::move(moved));
        }
    }

    const Uids* const m_wanted;
    std::size_t m_unasked = 0;               // bytes
    std::map<uint32_t, FetchedMail> m_mails; // by place
};

void AddCommands(std::vector<std::string>& commands, const Uids& uids, const std::string& items) {
    for (const std::string& set : FormatSets(uids))
        commands.push_back("UID FETCH " + set + " (UID " + items + ")");
}

Fetched Run(Session& session, const std::string& rawFolder, const Uids* uids,
            const std::vector<std::string>& commands, const ResponseReader::Progress& progress) {
    Fetched fetched;
    Collector collector(uids);
    try {
        session.Read(
            rawFolder, commands, [&](const Response& response) { collector.Take(response); }, progress);
    } catch (const Failure& failure) {
        if (session.IsBroken() || !session.IsOpen(rawFolder))
            throw;
        fetched.refusal = failure.GetResult();
    }
    fetched.mails = collector.Finish();
    return fetched;
}

Fetched Fetch(Session& session, const std::string& rawFolder, const Uids& uids, const std::string& items) {
    std::vector<std::string> commands;
    AddCommands(commands, uids, items);
    return Run(session, rawFolder, &uids, commands, nullptr);
}

std::string GmailItems(const Session& session) {
    return session.Has("X-GM-EXT-1") ? " X-GM-MSGID X-GM-THRID" : "";
}

Json MakeRecord(const FetchedMail& mail, Json header, Json body) {
    Json::object record;
    record.emplace("uid", static_cast<int>(mail.uid));
    record.emplace("serverdate", mail.date);
    record.emplace("flag", mail.flags.value_or(0));
    record.emplace("header", std::move(header));
    record.emplace("body", std::move(body));
    const auto isId = [](const std::string& id) {
        return id.find_first_not_of('0') != id.npos && id.find_first_not_of("0123456789") == id.npos;
    };
    if (isId(mail.gmailMessage) && isId(mail.gmailThread))
        record["gmail"] = Json::object{{"x-gm-msgid", mail.gmailMessage}, {"x-gm-thrid", mail.gmailThread}};
    return record;
}

} // namespace

std::string WriteDate(int seconds) {
    const std::time_t moment = seconds;
    std::tm time{};
    gmtime_r(&moment, &time);
    char text[64];
    std::snprintf(text, sizeof text, "%02d-%s-%d %02d:%02d:%02d +0000", time.tm_mday, kMonths[time.tm_mon],
                  time.tm_year + 1900, time.tm_hour, time.tm_min, time.tm_sec);
    return text;
}

Json FetchedMail::ToRecord() const {
    Json body = section ? ReadStructure(structure) : Json();
    if (body.is_null())
        return nullptr;
    Json header = ReadHeader(*section, body);
    return MakeRecord(*this, std::move(header), std::move(body));
}

Json FetchedMail::WholeToRecord() const {
    if (!section)
        return nullptr;
    const Json message = ReadMessage(*section, false);
    return MakeRecord(*this, message["header"], message["body"]);
}

Fetched FetchHeaders(Session& session, const std::string& rawFolder, const Uids& uids, bool withSizes) {
    return Fetch(session, rawFolder, uids,
                 (withSizes ? "RFC822.SIZE " : "") + std::string(kHeaderItems) + GmailItems(session));
}

Fetched FetchChanges(Session& session, const std::string& rawFolder, uint64_t modSeq, const Uids& others) {
    std::vector commands{"UID FETCH 1:* (UID FLAGS) (CHANGEDSINCE " + std::to_string(modSeq) + ")"};
    AddCommands(commands, others, "FLAGS");
    return Run(session, rawFolder, nullptr, commands, nullptr);
}

Fetched FetchIdentities(Session& session, const std::string& rawFolder, const Uids& uids) {
    return Fetch(session, rawFolder, uids,
                 "INTERNALDATE RFC822.SIZE BODY.PEEK[HEADER.FIELDS (Message-ID Received Subject)]");
}

Fetched FetchWhole(Session& session, const std::string& rawFolder, const Uids& uids) {
    return Fetch(session, rawFolder, uids, "FLAGS INTERNALDATE BODY.PEEK[]" + GmailItems(session));
}

Fetched FetchParts(Session& session, const std::string& rawFolder,
                   const std::map<uint32_t, std::string>& partIds, const ResponseReader::Progress& progress,
                   bool withStructures) {
    Uids uids;
    std::map<std::string, Uids> byPart;
    for (const auto& [uid, partId] : partIds) {
        if (partId.empty() || partId.find_first_not_of("0123456789.") != partId.npos)
            throw Failure(Refused(Refusal::Layer, "No mail has such a part"));
        uids.push_back(uid);
        byPart[partId].push_back(uid);
    }
    std::vector<std::string> commands;
    for (const auto& [partId, some] : byPart)
        AddCommands(commands, some, (withStructures ? "BODYSTRUCTURE " : "") + ("BODY.PEEK[" + partId + "]"));
    return Run(session, rawFolder, &uids, commands, progress);
}

} // namespace Mailwire
