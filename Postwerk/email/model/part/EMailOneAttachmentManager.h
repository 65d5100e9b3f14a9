#pragma once

#include "DllUIWrapper/helper/file/VarnuFileSystem.h"

#include <boost/shared_ptr.hpp>

#include <array>
#include <memory>

namespace Varnu::PluginNS {

// One package of stored parts. It is opened or made at its first use; when that fails, at the next. Any
// thread.
class CEMailOneAttachmentManager {
public:
    CEMailOneAttachmentManager(const std::wstring& folder, int shard);

    boost::shared_ptr<std::string> Get(const std::string& key, std::string& name); // null when it is missing
    bool Save(const std::string& key, const std::string& name, const std::string& bytes);
    bool Delete(const std::string& key) { return __Package().Delete(key); }
    bool IsExists(const std::string& key) { return __Package().IsExists(key); }

private:
    ThirdP::CVarnuFileSystem& __Package();

    const std::wstring m_path;
    ThirdP::CVarnuFileSystem m_package;
};

// The packages of one account. A key's hash decides which one holds it. Any thread.
class CEMailAttachmentManager {
public:
    explicit CEMailAttachmentManager(const std::wstring& folder);

    CEMailOneAttachmentManager& ShardOf(const std::string& key);

private:
    std::array<std::unique_ptr<CEMailOneAttachmentManager>, 10> m_shards;
};

} // namespace Varnu::PluginNS
