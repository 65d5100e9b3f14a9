/*
 * Turns database rows into part objects and shares them through two caches, so that repeated
 * queries hand out the same object for a key. Lists of rows go through __Adopt, which chooses
 * class and cache by the row's type; the batch query asks for keys first and loads only the rows
 * that neither cache has.
 */
#include "Postwerk/email/model/part/EMailPartManager.h"

#include "Postwerk/email/model/ModelServices.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"

#include <boost/make_shared.hpp>

namespace Varnu::PluginNS {

using namespace EMailNS;

boost::shared_ptr<CEMailPartManager>
CEMailPartManager::CreateOne(const boost::shared_ptr<CEMailContext>& context) {
    return boost::make_shared<CEMailPartManager>(context);
}

// Null for a text, and for a kind of part that this version doesn't know.
boost::shared_ptr<CEMailAttachmentPartInfo> CEMailPartManager::__Adopt(const row_t& handle) {
    const auto& row = handle.GetBean();
    switch (row->beantype) {
    case kAttachmentPart:
        return m_attachments.FindOrAdd(row->m_key,
                                       [&] { return CEMailAttachmentPartInfo::CreateNew(row, {}); });
    case kCalendarPart:
        // Invitations have a cache of their own, so ClearCalendarCache looks for its keys there
        // only.
        return m_calendars.FindOrAdd(row->m_key, [&] { return CEMailMeetingPartInfo::CreateNew(row, {}); });
    case kCloudPart:
        // Cloud files share the cache of the attachments, so ClearAttachmentCache drops them too.
        return m_attachments.FindOrAdd(row->m_key, [&] { return CEMailCloudPartInfo::CreateNew(row, {}); });
    default:
        return nullptr;
    }
}

void CEMailPartManager::__Adopt(const std::vector<row_t>& rows, email_part_list_t& out) {
    for (const row_t& row : rows) {
        if (auto part = __Adopt(row))
            out.push_back(std::move(part));
    }
}

boost::shared_ptr<CEMailAttachmentPartInfo>
CEMailPartManager::GetPartByLocalPath(const std::string& localPath) {
    const row_t row = CModelServices(*this).Database()->GetAttachmentPartListByLocalPath(localPath);
    // Validity is tested first because both the type test and __Adopt dereference the row.
    return row.IsValid() && row->beantype != kCloudPart ? __Adopt(row) : nullptr;
}

void CEMailPartManager::GetEMailPartList(int mailId, email_part_list_t& out) {
    __Adopt(CModelServices(*this).Database()->QueryEMailPartList(mailId), out);
}

// The order of the keys is not kept. If the keys are a, b and c and only b is cached, b is
// appended first, then a and c as the second query returns them.
void CEMailPartManager::GetBatchEMailPartList(const id_set_t& mailIds, email_part_list_t& out) {
    const auto database = CModelServices(*this).Database();
    std::set<std::string> missing;
    for (const std::string& key : database->QueryEMailPartListByEmailIdList(mailIds)) {
        if (auto attachment = m_attachments.Find(key))
            out.push_back(std::move(attachment));
        else if (auto calendar = m_calendars.Find(key))
            out.push_back(std::move(calendar));
        else
            missing.insert(key);
    }
    // When all parts were cached, the second query is saved.
    if (!missing.empty())
        __Adopt(database->QueryEMailPartListByKeyList(missing), out);
}

void CEMailPartManager::GetEMailPartListByNum(int count, const filter_t& filter, email_part_list_t& out) {
    __Adopt(CModelServices(*this).Database()->QueryPartListForShow(count, filter), out);
}

} // namespace Varnu::PluginNS
