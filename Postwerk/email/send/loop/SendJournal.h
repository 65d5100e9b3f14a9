#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"

#include <boost/enable_shared_from_this.hpp>

#include <map>
#include <mutex>
#include <set>
#include <string>
#include <vector>

namespace Varnu::PluginNS {

// What is known of the sending of one mail.
struct send_record_t {
    // Handed over: the server has the mail, or nearly, and its answer is not known. Changed: the same, but
    // the draft has become another mail since.
    enum stage_t : int { not_sent, handed_over, delivered, changed };

    bool MayHaveArrived() const { return stage == handed_over || stage == changed; }

    stage_t stage = not_sent;
    std::string reason = {}; // for the person, why it has not been sent
    bool again = false;      // it goes by itself once the server can be reached
    int putOffFor = 0;       // seconds for which it has been tried in vain
    int putOffAt = 0;        // when that was last so; 0 for never
    int turn = 0;            // grows with each mail that the person sends
    // The date and id of a forwarded mail whose file is still to come.
    std::string original = {};
};

// Keeps that for the mails of an account's outbox, in a file of the account's folder: a mail is never sent a
// second time unasked, whenever the program ends. An individual copy has a record of its own, under the
// draft's id and its recipient. Any thread.
class CSendJournal : public CBaseContextObject, public boost::enable_shared_from_this<CSendJournal> {
public:
    static boost::shared_ptr<CSendJournal> CreateOne(const boost::shared_ptr<CEMailContext>& context);
    explicit CSendJournal(const boost::shared_ptr<CEMailContext>& context);

    send_record_t Get(const std::string& draftId, const std::string& recipient = {});
    // The recipients whose copies have come to this stage; an empty one stands for the whole mail.
    std::vector<std::string> Find(const std::string& draftId, send_record_t::stage_t stage);
    std::vector<std::string> ListWaiting();    // the drafts that go by themselves
    std::vector<std::string> ListHandedOver(); // those of which only the server knows
    // As the person has sent them.
    void SortByTurn(std::vector<std::string>& draftIds);

    // The person has sent it now. What was known of earlier attempts, but for the copies', is forgotten.
    void Begin(const std::string& draftId);

    // When it returns, the file says so; false when that can't be written.
    bool Reach(const std::string& draftId, const std::string& recipient, send_record_t::stage_t stage);
    // The file follows. The mail keeps its turn.
    void Put(const std::string& draftId, const std::string& recipient, const send_record_t& record);
    void Forget(const std::vector<std::string>& draftIds); // with their copies
    // The draft is no longer what was sent.
    void NoteChange(const std::string& draftId);
    // What another id is known for, in this journal or another account's, holds for this draft as well.
    void Inherit(const std::string& draftId, CSendJournal& from, const std::string& formerId);

    // No earlier run of the program has kept one here.
    bool IsNew() const { return m_isNew; }
    // Whether the person has sent it in an earlier run, and not again since. If that is in a restored backup,
    // the mail may have gone long ago.
    bool IsFromEarlierRun(const std::string& draftId);

private:
    using key_t = std::pair<std::string, std::string>;

    std::vector<std::string> __List(bool (*test)(const send_record_t&));
    bool __Save();
    void __SaveSoon();

    const std::wstring m_path;
    bool m_isNew = false;
    std::mutex m_fileMutex;
    std::mutex m_mutex; // for what follows
    std::map<key_t, send_record_t> m_records;
    std::set<std::string> m_fromEarlierRun;
};

} // namespace Varnu::PluginNS
