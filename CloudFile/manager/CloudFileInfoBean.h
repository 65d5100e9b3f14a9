#pragma once

#include <boost/shared_ptr.hpp>

#include <functional>
#include <string>
#include <vector>

namespace ZQ::ORM {
class IColumnVisitor;
}

namespace Varnu {

inline constexpr int kLinkSeconds = 30 * 86400;              // how long a signature, and so a link, is valid
inline constexpr unsigned long long kStoreSize = 1ull << 31; // of one account
inline constexpr unsigned long long kPartSize = 5 << 20;

namespace Bean {

enum cloudfile_state : int { cloudfile_uploading, cloudfile_failed, cloudfile_uploaded };

// A file that is in the store or on its way there. Texts are UTF-8, times seconds since 1970.
class CCloudFileInfoBean {
public:
    static boost::shared_ptr<CCloudFileInfoBean> CreateNew(const std::string& guid,
                                                           const std::string& fullPath);
    static const char* GetClassName() { return "cloudFileInfoBean_t"; }
    void TableMetaInfo(ZQ::ORM::IColumnVisitor& visitor);

    bool IsUploaded() const { return m_state == cloudfile_uploaded; }
    bool IsFailed() const { return m_state == cloudfile_failed; }
    bool IsExpired() const;
    bool CanBeLinked() const { return IsUploaded() && !IsExpired(); }

    std::string m_guid; // the file's fingerprint
    std::string m_fileName;
    std::string m_pickedName; // not stored: of a content on its way that was picked by another name
    std::string m_key;
    std::string m_fileMD5;  // the fingerprint again, as the object's path has it
    std::string m_fullPath; // empty for a file that the store has told of
    std::string m_url;
    unsigned long long m_len = 0;
    int m_state = cloudfile_uploading;
    unsigned int m_createDate = 0;
    int m_local = 0;
    int m_expiry = 0; // of m_url
    int m_alreadyUploadParts = 0;
    std::string m_uploadId;
};

} // namespace Bean

// A copy of a row as it was when it was read; nobody changes it afterwards.
using record_ptr = boost::shared_ptr<Bean::CCloudFileInfoBean>;
using record_list_t = std::vector<record_ptr>;
using records_callback_t = std::function<void(const record_list_t&)>;

} // namespace Varnu
