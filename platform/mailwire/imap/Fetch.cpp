#include "platform/mailwire/imap/Fetch.h"

#include "platform/mailwire/imap/Session.h"
#include "platform/mailwire/mime/MailReading.h"

#include <libetpan/mailimap_extension.h>
#include <libetpan/xgmmsgid.h>
#include <libetpan/xgmthrid.h>

#include <cstring>
#include <ctime>
#include <exception>
#include <sstream>

namespace Mailwire {

namespace {

using json11::Json;

constexpr const char* kHeaderFields[] = {"Message-ID", "Date",     "From",    "To",         "Cc",
                                         "Bcc",        "Reply-To", "Subject", "References", "X-Zorvan-Guid"};

// What one FETCH reply holds.
struct Reply {
    uint32_t uid = 0;
    bool hasFlags = false;
    int flags = 0;
    int date = 0;
    const mailimap_body* structure = nullptr;
    std::string_view section;
    bool hasSection = false;
    uint64_t gmailMessage = 0;
    uint64_t gmailThread = 0;
};

int ReadFlags(const mailimap_msg_att_dynamic* flags) {
    int word = 0;
    for (clistiter* i = flags->att_list ? clist_begin(flags->att_list) : nullptr; i; i = clist_next(i)) {
        const auto* flag = static_cast<mailimap_flag_fetch*>(clist_content(i));
        if (flag->fl_type != MAILIMAP_FLAG_FETCH_OTHER)
            continue;
        const int type = flag->fl_flag->fl_type;
        word |= type == MAILIMAP_FLAG_SEEN       ? 1
                : type == MAILIMAP_FLAG_ANSWERED ? 2
                : type == MAILIMAP_FLAG_FLAGGED  ? 4
                                                 : 0;
    }
    return word;
}

int ReadDate(const mailimap_date_time& date) {
    std::tm time{};
    time.tm_year = date.dt_year - 1900;
    time.tm_mon = date.dt_month - 1;
    time.tm_mday = date.dt_day;
    time.tm_hour = date.dt_hour;
    time.tm_min = date.dt_min;
    time.tm_sec = date.dt_sec;
    const int zone = date.dt_zone / 100 * 3600 + date.dt_zone % 100 * 60;
    return static_cast<int>(timegm(&time) - zone);
}

void ReadStatic(const mailimap_msg_att_static& item, Reply& reply) {
    switch (item.att_type) {
    case MAILIMAP_MSG_ATT_UID:
        reply.uid = item.att_data.att_uid;
        break;
    case MAILIMAP_MSG_ATT_INTERNALDATE:
        reply.date = ReadDate(*item.att_data.att_internal_date);
        break;
    case MAILIMAP_MSG_ATT_BODYSTRUCTURE:
        reply.structure = item.att_data.att_bodystructure;
        break;
    case MAILIMAP_MSG_ATT_BODY_SECTION:
        reply.hasSection = true;
        if (const auto* section = item.att_data.att_body_section; section->sec_body_part)
            reply.section = {section->sec_body_part, section->sec_length};
        break;
    }
}

Reply ReadReply(const mailimap_msg_att* attributes) {
    Reply reply;
    for (clistiter* i = clist_begin(attributes->att_list); i; i = clist_next(i)) {
        const auto* item = static_cast<mailimap_msg_att_item*>(clist_content(i));
        if (item->att_type == MAILIMAP_MSG_ATT_ITEM_DYNAMIC) {
            reply.hasFlags = true;
            reply.flags = ReadFlags(item->att_data.att_dyn);
        } else if (item->att_type == MAILIMAP_MSG_ATT_ITEM_STATIC) {
            ReadStatic(*item->att_data.att_static, reply);
        } else if (item->att_type == MAILIMAP_MSG_ATT_ITEM_EXTENSION) {
            const mailimap_extension_data* data = item->att_data.att_extension_data;
            if (data->ext_extension == &mailimap_extension_xgmmsgid)
                reply.gmailMessage = *static_cast<uint64_t*>(data->ext_data);
            else if (data->ext_extension == &mailimap_extension_xgmthrid)
                reply.gmailThread = *static_cast<uint64_t*>(data->ext_data);
        }
    }
    return reply;
}

Json MakeMail(const Reply& reply, Json header, Json body) {
    Json::object mail;
    mail.emplace("uid", static_cast<int>(reply.uid));
    mail.emplace("serverdate", reply.date);
    mail.emplace("flag", reply.flags);
    mail.emplace("header", std::move(header));
    mail.emplace("body", std::move(body));
    if (reply.gmailMessage && reply.gmailThread)
        mail["gmail"] = Json::object{{"x-gm-msgid", std::to_string(reply.gmailMessage)},
                                     {"x-gm-thrid", std::to_string(reply.gmailThread)}};
    return mail;
}

// One FETCH command; each reply is handled and freed as it comes in.
class Command {
public:
    using Take = std::function<void(const Reply&)>;

    Command(Session& session, Take take)
        : m_session(session)
        , m_take(std::move(take))
        , m_type(mailimap_fetch_type_new_fetch_att_list_empty()) {
        Add(mailimap_fetch_att_new_uid());
    }
    ~Command() {
        // Servers tell of changed mails with any later command, too.
        mailimap* imap = m_session.Get();
        imap->imap_msg_att_handler = nullptr;
        imap->imap_body_progress_fun = nullptr;
        imap->imap_items_progress_fun = nullptr;
        mailimap_fetch_type_free(m_type);
    }
    Command(const Command&) = delete;
    Command& operator=(const Command&) = delete;

    void Add(mailimap_fetch_att* item) { mailimap_fetch_type_new_fetch_att_list_add(m_type, item); }
    void OnProgress(FetchProgress progress) { m_progress = std::move(progress); }

    void Run(const Uids& uids) {
        mailimap* imap = m_session.Get();
        imap->imap_msg_att_handler = OnReply;
        imap->imap_msg_att_handler_context = this;
        imap->imap_progress_context = this;
        // The library only tells of single replies beside the progress.
        imap->imap_body_progress_fun = OnBytes;
        imap->imap_items_progress_fun = [](size_t, size_t, void*) {};
        ForEachSet(uids, [&](mailimap_set* set) {
            clist* rest = nullptr;
            const int outcome = mailimap_uid_fetch(imap, set, m_type, &rest);
            if (outcome == MAILIMAP_NO_ERROR) // else the library has freed it
                mailimap_fetch_list_free(rest);
            if (m_error)
                std::rethrow_exception(m_error);
            m_session.Check(outcome);
        });
    }

private:
    // No exception may pass through the library.
    void Guard(const std::function<void()>& run) {
        try {
            if (!m_error)
                run();
        } catch (...) {
            m_error = std::current_exception();
        }
    }

    static void OnReply(mailimap_msg_att* attributes, void* context) {
        auto* self = static_cast<Command*>(context);
        self->Guard([&] {
            const Reply reply = ReadReply(attributes);
            if (reply.uid != 0)
                self->m_take(reply);
        });
    }

    static void OnBytes(size_t received, size_t total, void* context) {
        auto* self = static_cast<Command*>(context);
        if (self->m_progress)
            self->Guard([&] { self->m_progress(received, total); });
    }

    Session& m_session;
    Take m_take;
    FetchProgress m_progress;
    mailimap_fetch_type* m_type;
    std::exception_ptr m_error;
};

mailimap_fetch_att* HeaderFields() {
    clist* names = clist_new();
    for (const char* name : kHeaderFields)
        clist_append(names, strdup(name));
    return mailimap_fetch_att_new_body_peek_section(
        mailimap_section_new_header_fields(mailimap_header_list_new(names)));
}

mailimap_fetch_att* WholeMail() {
    return mailimap_fetch_att_new_body_peek_section(mailimap_section_new(nullptr));
}

mailimap_fetch_att* Part(const std::string& partId) {
    clist* numbers = clist_new();
    std::istringstream id(partId);
    for (std::string number; std::getline(id, number, '.');) {
        auto* value = static_cast<uint32_t*>(std::malloc(sizeof(uint32_t)));
        *value = static_cast<uint32_t>(std::strtoul(number.c_str(), nullptr, 10));
        clist_append(numbers, value);
    }
    return mailimap_fetch_att_new_body_peek_section(
        mailimap_section_new_part(mailimap_section_part_new(numbers)));
}

const Json* FindPart(const Json& part, const std::string& partId) {
    if (part["header"]["partid"].string_value() == partId)
        return &part;
    for (const Json& child : part["children"].array_items()) {
        if (const Json* found = FindPart(child, partId))
            return found;
    }
    return nullptr;
}

[[noreturn]] void ThrowGone() {
    throw Failure(Refused(Refusal::No, "The mail or its part is not on the server"));
}

} // namespace

void FetchMails(Session& session, const Uids& uids, MailRecords& mails) {
    Command command(session, [&mails](const Reply& reply) {
        if (reply.structure && reply.hasSection)
            mails[reply.uid] = MakeMail(reply, ReadHeader(reply.section), ReadStructure(reply.structure));
    });
    command.Add(mailimap_fetch_att_new_flags());
    command.Add(mailimap_fetch_att_new_internaldate());
    command.Add(mailimap_fetch_att_new_bodystructure());
    command.Add(HeaderFields());
    if (session.Has("X-GM-EXT-1")) {
        command.Add(mailimap_fetch_att_new_xgmmsgid());
        command.Add(mailimap_fetch_att_new_xgmthrid());
    }
    command.Run(uids);
}

void FetchMailWhole(Session& session, uint32_t uid, MailRecords& mails) {
    Command command(session, [&mails](const Reply& reply) {
        if (!reply.hasSection)
            return;
        const Json message = ReadMessage(reply.section, false);
        mails[reply.uid] = MakeMail(reply, message["header"], message["body"]);
    });
    command.Add(mailimap_fetch_att_new_flags());
    command.Add(mailimap_fetch_att_new_internaldate());
    command.Add(WholeMail());
    command.Run({uid});
}

void FetchFlags(Session& session, const Uids& uids, Json::array& flags) {
    Command command(session, [&flags](const Reply& reply) {
        if (reply.hasFlags)
            flags.push_back(Json::object{{"uid", static_cast<int>(reply.uid)}, {"flag", reply.flags}});
    });
    command.Add(mailimap_fetch_att_new_flags());
    command.Run(uids);
}

std::string FetchMessage(Session& session, uint32_t uid) {
    bool found = false;
    std::string message;
    Command command(session, [&](const Reply& reply) {
        if (reply.uid == uid && reply.hasSection) {
            found = true;
            message = reply.section;
        }
    });
    command.Add(WholeMail());
    command.Run({uid});
    if (!found)
        ThrowGone();
    return message;
}

FetchedPart FetchPart(Session& session, uint32_t uid, const std::string& partId,
                      const FetchProgress& progress) {
    bool found = false;
    FetchedPart part;
    Command command(session, [&](const Reply& reply) {
        if (reply.uid != uid || !reply.hasSection || !reply.structure)
            return;
        const Json structure = ReadStructure(reply.structure);
        if (const Json* record = FindPart(structure, partId)) {
            found = true;
            const Json& header = (*record)["header"];
            part = {std::string(reply.section),
                    header["content-transfer-encoding"]["encoding"].string_value(),
                    header["content-type"]["mime"].string_value()};
        }
    });
    command.Add(mailimap_fetch_att_new_bodystructure());
    command.Add(Part(partId));
    command.OnProgress(progress);
    command.Run({uid});
    if (!found)
        ThrowGone();
    return part;
}

} // namespace Mailwire
