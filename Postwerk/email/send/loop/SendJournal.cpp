/*
 * Holds what is known of each mail's sending in a map keyed by draft id and recipient, and mirrors
 * it in a JSON file that is written anew as a whole. The constructor fills the map from the file;
 * from then on the file follows the map. Reach writes before it returns, while the other changes
 * post the write to CDbLoop. No method holds m_mutex while it calls another that locks it, as a
 * thread can't lock a std::mutex twice.
 */
#include "Postwerk/email/send/loop/SendJournal.h"

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/helper/file/SafeFileHelper.h"
#include "DllUIWrapper/loop/AppLoop.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/context/PathManager.h"
#include "platform/json11/Json.h"

#include <boost/make_shared.hpp>

namespace Varnu::PluginNS {

using json11::Json;

boost::shared_ptr<CSendJournal> CSendJournal::CreateOne(const boost::shared_ptr<CEMailContext>& context) {
    const auto journal = boost::make_shared<CSendJournal>(context);
    // The first save is posted here and not in the constructor, where shared_from_this() can't be
    // used yet. It writes "[]" even without records, so that the next run doesn't find the file
    // empty.
    if (journal->IsNew())
        journal->__SaveSoon();
    return journal;
}

CSendJournal::CSendJournal(const boost::shared_ptr<CEMailContext>& context)
    : CBaseContextObject(context)
    , m_path(context->AppRes()->PathManager()->GetFileInPrivateFolder(L"outbox.json")) {
    const std::string text = FileContentHelper::Load(m_path);
    m_isNew = text.empty();
    std::string error;
    // Text that can't be parsed gives a null value, whose array_items() is empty, so the journal
    // then starts without records.
    const Json file = Json::parse(text, error);
    for (const Json& entry : file.array_items()) {
        m_fromEarlierRun.insert(entry["draft"].string_value());
        // The values stand in the order of the struct's fields, so a new field needs the same
        // place in both. What an entry lacks reads as empty, 0 or false.
        m_records[{entry["draft"].string_value(), entry["recipient"].string_value()}] = {
            send_record_t::stage_t(entry["stage"].int_value()),
            entry["reason"].string_value(),
            entry["again"].bool_value(),
            entry["putOffFor"].int_value(),
            entry["putOffAt"].int_value(),
            entry["turn"].int_value(),
            entry["original"].string_value()};
    }
}

send_record_t CSendJournal::Get(const std::string& draftId, const std::string& recipient) {
    const std::lock_guard lock(m_mutex);
    const auto record = m_records.find({draftId, recipient});
    // An unknown mail gets a default record, which is not stored.
    return record == m_records.end() ? send_record_t() : record->second;
}

std::vector<std::string> CSendJournal::Find(const std::string& draftId, send_record_t::stage_t stage) {
    const std::lock_guard lock(m_mutex);
    std::vector<std::string> recipients;
    // The empty recipient sorts first, so the search starts at the record of the whole mail and
    // goes on through its copies until another draft's id comes.
    for (auto entry = m_records.lower_bound({draftId, ""});
         entry != m_records.end() && entry->first.first == draftId; ++entry)
        if (entry->second.stage == stage)
            recipients.push_back(entry->first.second);
    return recipients;
}

std::vector<std::string> CSendJournal::__List(bool (*test)(const send_record_t&)) {
    const std::lock_guard lock(m_mutex);
    std::vector<std::string> drafts;
    // A draft is listed once for each record that passes: with three copies handed over, its id
    // comes three times.
    for (const auto& [key, record] : m_records)
        if (test(record))
            drafts.push_back(key.first);
    return drafts;
}

std::vector<std::string> CSendJournal::ListWaiting() {
    return __List([](const send_record_t& record) { return record.again; });
}

std::vector<std::string> CSendJournal::ListHandedOver() {
    return __List([](const send_record_t& record) { return record.stage == send_record_t::handed_over; });
}

void CSendJournal::SortByTurn(std::vector<std::string>& draftIds) {
    // Get locks for each comparison, so m_mutex must not be held here. Drafts without a record
    // have turn 0 and come first; equal turns keep their order.
    std::ranges::stable_sort(draftIds, {}, [this](const std::string& id) { return Get(id).turn; });
}

void CSendJournal::Begin(const std::string& draftId) {
    {
        const std::lock_guard lock(m_mutex);
        int last = 0;
        for (const auto& [key, record] : m_records)
            last = std::max(last, record.turn);
        // With turns 3 and 5 known, this mail gets 6, even if the 5 was its own. The new record
        // drops stage, reason and put-off times; the copies have other keys and keep theirs.
        m_records[{draftId, {}}] = {.turn = last + 1};
        m_fromEarlierRun.erase(draftId);
    }
    __SaveSoon();
}

bool CSendJournal::Reach(const std::string& draftId, const std::string& recipient,
                         send_record_t::stage_t stage) {
    {
        const std::lock_guard lock(m_mutex);
        send_record_t& record = m_records[{draftId, recipient}];
        if (record.stage == stage)
            return true;
        // Reason, again and original fall back to their defaults, as they belong to the attempt
        // before. The put-off times stay, so that a new attempt doesn't start the count afresh.
        record = {
            .stage = stage, .putOffFor = record.putOffFor, .putOffAt = record.putOffAt, .turn = record.turn};
    }
    return __Save();
}

void CSendJournal::Put(const std::string& draftId, const std::string& recipient,
                       const send_record_t& record) {
    {
        const std::lock_guard lock(m_mutex);
        send_record_t& known = m_records[{draftId, recipient}];
        const int turn = known.turn;
        // The turn in the given record is ignored. A mail not known before gets 0, also when it
        // comes by Inherit.
        known = record;
        known.turn = turn;
    }
    __SaveSoon();
}

void CSendJournal::Forget(const std::vector<std::string>& draftIds) {
    std::size_t forgotten = 0;
    {
        const std::lock_guard lock(m_mutex);
        for (const std::string& id : draftIds)
            forgotten += std::erase_if(m_records, [&](const auto& entry) { return entry.first.first == id; });
    }
    if (forgotten > 0)
        __SaveSoon();
}

void CSendJournal::NoteChange(const std::string& draftId) {
    // A copy that was handed over is enough, but the change is noted in the record of the whole
    // mail.
    if (Find(draftId, send_record_t::handed_over).empty())
        return;
    send_record_t record = Get(draftId);
    record.stage = send_record_t::changed;
    Put(draftId, {}, record);
}

void CSendJournal::Inherit(const std::string& draftId, CSendJournal& from, const std::string& formerId) {
    std::map<key_t, send_record_t> known;
    {
        // A copy is taken so that Put locks this journal with the other one free. Otherwise it
        // would hang when both are the same journal, or when two inherit from each other at once.
        const std::lock_guard lock(from.m_mutex);
        known = from.m_records;
    }
    for (const auto& [key, record] : known)
        if (key.first == formerId)
            Put(draftId, key.second, record);
}

bool CSendJournal::IsFromEarlierRun(const std::string& draftId) {
    const std::lock_guard lock(m_mutex);
    return m_fromEarlierRun.contains(draftId);
}

// Whoever comes later writes what is newer.
bool CSendJournal::__Save() {
    // Held from the reading of the records to the end of the write, so an older state can't
    // overwrite a newer one. It is locked before m_mutex, which is free again during the write, so
    // nobody waits for the disk to read a record.
    const std::lock_guard fileLock(m_fileMutex);
    Json::array entries;
    {
        const std::lock_guard lock(m_mutex);
        for (const auto& [key, record] : m_records)
            entries.push_back(Json::object{{"draft", key.first},
                                           {"recipient", key.second},
                                           {"stage", int(record.stage)},
                                           {"reason", record.reason},
                                           {"again", record.again},
                                           {"putOffFor", record.putOffFor},
                                           {"putOffAt", record.putOffAt},
                                           {"turn", record.turn},
                                           {"original", record.original}});
    }
    return CSafeFileHelper::WritePrivate(CCodecConvertHelper::UnicodeToUtf8(m_path), Json(entries).dump());
}

void CSendJournal::__SaveSoon() {
    // The task keeps the journal alive until it has run, and writes the records as they are by
    // then.
    LoopNS::CDbLoop::GetInstance()->Check().Post([self = shared_from_this()] { self->__Save(); });
}

} // namespace Varnu::PluginNS
