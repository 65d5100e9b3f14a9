#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"

#include <boost/function.hpp>

#include <cstdint>
#include <map>
#include <string>
#include <vector>

namespace Varnu::PluginNS {

// What is searched of a mail's header.
struct FullTextContext_t {
    std::string subject;
    std::string fromName;
    std::string fromMail;
    std::string toMail;
    std::string ccMail;
    std::vector<std::string> attList; // file names
    std::uint64_t display_priority = 0;
};

// The account's full-text index, "ft.db". Any thread may call; the work is done on a thread of the index's
// own, changes in the order of their calls and searches ahead of them. Mail ids are record ids in decimal.
class CEMailFullTextSearchDatabase : public CBaseContextObject {
public:
    // By "keyword", "from", "to", "subject" and "attachment". Every word must begin a word of the mail.
    using conditions_t = std::map<std::string, std::string>;
    // What the person calls somebody, and their address. Mails may hold the address alone.
    using names_t = std::vector<std::pair<std::string, std::string>>;
    using result_callback_t = boost::function<void(const std::vector<std::string>& mailIds)>;

    static boost::shared_ptr<CEMailFullTextSearchDatabase>
    CreateOne(const boost::shared_ptr<CEMailContext>& context);
    using CBaseContextObject::CBaseContextObject;

    virtual void AddItem(const std::string& mailId, const std::string& plainText) = 0;
    virtual void AddItemSubject(const std::string& mailId,
                                const boost::shared_ptr<FullTextContext_t>& header) = 0;
    // Answers on the index's thread with the newest mails, up to the count but to 100 at least, and with none
    // after an error. Without any condition it doesn't answer.
    virtual void Query(const conditions_t& conditions, int count, const result_callback_t& done,
                       const names_t& names = {}) = 0;
    virtual void DeleteItem(const std::vector<std::string>& mailIds) = 0;
    // Brings the index up to the mail store, in the background: a crash may have come between their commits.
    virtual void CatchUp() = 0;
    // Writes what waits, within a time limit. Nothing is done or answered afterwards.
    virtual void Stop() = 0;
};

} // namespace Varnu::PluginNS
