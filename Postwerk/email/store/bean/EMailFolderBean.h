#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/email/store/FolderType.h"
#include "Postwerk/email/store/bean/BeanFwd.h"

#include <boost/enable_shared_from_this.hpp>

namespace Varnu::PluginNS::EMailNS {

// A folder of the server.
class CEMailFolderBean : public CBaseContextObject, public boost::enable_shared_from_this<CEMailFolderBean> {
public:
    static const char* GetClassName() { return "emailFolderBean_t"; }
    void TableMetaInfo(ZQ::ORM::IColumnVisitor& visitor);
    int SessionKey() const { return recordid; }

    void SetFolderName(const std::string& rawName, const std::string& name) {
        m_folderRawName = rawName;
        m_folderName = name;
    }
    unsigned long long GetVersion() const { return m_version; }
    void SetMsgCount(int count) { m_nMsgCount = count; }
    // Other users of the server can fill it, too, past all that checks what arrives.
    bool IsOfOthers() const { return (m_flags & kOfOthers) != 0; }
    void SetOfOthers(bool isOfOthers) { m_flags = isOfOthers ? m_flags | kOfOthers : m_flags & ~kOfOthers; }
    // Its type, or that of a Spam or Trash folder that it is beside the system's own, or that it lies below.
    int GetKind() const {
        if (m_folderType != folder_normal)
            return m_folderType;
        return m_flags & kLikeJunk ? folder_junk : m_flags & kLikeTrash ? folder_trash : folder_normal;
    }
    void SetKind(int kind) {
        m_flags &= ~(kLikeTrash | kLikeJunk);
        m_flags |= kind == folder_junk ? kLikeJunk : kind == folder_trash ? kLikeTrash : 0;
    }

    void OnBeanLoaded() {}
    void OnCreated();
    void OnUpdated();
    void OnDeleting();

    static constexpr int kOfOthers = 1, kLikeTrash = 2, kLikeJunk = 4;

    int recordid = 0;
    int m_folderType = 0;
    std::string m_folderRawName;
    std::string m_folderName;
    std::string m_folderDelimiter;
    int m_flags = 0;
    unsigned long long m_version = 0;
    int m_nMsgCount = 0;
    int m_nUnSeenCount = 0;
    unsigned int m_nNextUID = 0;
    unsigned long long m_validUID = 0; // 0: not known
    int hidden = 0;
    int latestTick = 0;
    int canSelected = 1;
    int syncAll = 0;
    int latestIndex = 0;
    int dbtablehash = 30000;
    unsigned long long display_priority = 0; // the highest that it has received
};

} // namespace Varnu::PluginNS::EMailNS
