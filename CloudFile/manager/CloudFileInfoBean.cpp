/*
 * Makes new records, maps their fields to columns and tells whether a link has run out.
 */
#include "CloudFile/manager/CloudFileInfoBean.h"

#include "DllUIWrapper/helper/TimeHelper.h"
#include "OrmLib/orm/OrmField.h"

#include <boost/make_shared.hpp>

namespace Varnu::Bean {

using ZQ::ORM::OrmFieldT;

// The state stays "uploading"; name, link and length are left to the caller.
record_ptr CCloudFileInfoBean::CreateNew(const std::string& guid, const std::string& fullPath) {
    const auto record = boost::make_shared<CCloudFileInfoBean>();
    record->m_guid = record->m_fileMD5 = guid;
    record->m_fullPath = fullPath;
    record->m_local = 1;
    record->m_createDate = TimeHelper::Now();
    // Counted from m_createDate, with which the link is signed too, so that both end together.
    record->m_expiry = record->m_createDate + kLinkSeconds;
    return record;
}

// m_pickedName is left out on purpose. CDatabaseManager writes some of these column names into its
// SQL, so they must change together.
void CCloudFileInfoBean::TableMetaInfo(ZQ::ORM::IColumnVisitor& visitor) {
    visitor& OrmFieldT("m_guid", m_guid, ZQ::ORM::kPrimaryKey) & OrmFieldT("m_fileName", m_fileName) &
        OrmFieldT("m_key", m_key) & OrmFieldT("m_fileMD5", m_fileMD5) & OrmFieldT("m_fullPath", m_fullPath) &
        OrmFieldT("m_url", m_url) & OrmFieldT("m_len", m_len) & OrmFieldT("m_state", m_state) &
        OrmFieldT("m_createDate", m_createDate) & OrmFieldT("m_local", m_local) &
        OrmFieldT("m_expiry", m_expiry) & OrmFieldT("m_alreadyUploadParts", m_alreadyUploadParts) &
        OrmFieldT("m_uploadId", m_uploadId);
}

// The second of expiry itself counts as expired.
bool CCloudFileInfoBean::IsExpired() const {
    return m_expiry <= TimeHelper::Now();
}

} // namespace Varnu::Bean
