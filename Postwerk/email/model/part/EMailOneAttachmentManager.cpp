/*
 * Spreads the parts of one folder over the packages attach_meta_0 to attach_meta_9. The outer
 * class picks a package by the key's hash, and that package opens its file before it passes a call
 * on.
 */
#include "Postwerk/email/model/part/EMailOneAttachmentManager.h"

#include "DllUIWrapper/helper/cipher/CityHash.h"
#include "DllUIWrapper/helper/file/PathUtils.h"

#include <boost/make_shared.hpp>
#include <climits>

namespace Varnu::PluginNS {

CEMailOneAttachmentManager::CEMailOneAttachmentManager(const std::wstring& folder, int shard)
    : m_path(PathUtils::Combine(folder, "attach_meta_" + std::to_string(shard))) {}

ThirdP::CVarnuFileSystem& CEMailOneAttachmentManager::__Package() {
    m_package.OpenOrCreate(m_path); // does nothing to one that is open
    return m_package;
}

boost::shared_ptr<std::string> CEMailOneAttachmentManager::Get(const std::string& key, std::string& name) {
    const auto bytes = boost::make_shared<std::string>();
    // An entry without bytes must not look missing, so IsEmptyEntry is asked when Load fails. The
    // left side has opened the package by then.
    return __Package().Load(key, name, *bytes) || m_package.IsEmptyEntry(key) ? bytes : nullptr;
}

bool CEMailOneAttachmentManager::Save(const std::string& key, const std::string& name,
                                      const std::string& bytes) {
    // Add takes the size as an int, so a larger one is refused before the cast could spoil it.
    return bytes.size() <= INT_MAX &&
           __Package().Add(key, name, bytes.data(), static_cast<int>(bytes.size()));
}

CEMailAttachmentManager::CEMailAttachmentManager(const std::wstring& folder) {
    for (int shard = 0; shard < std::ssize(m_shards); ++shard)
        m_shards[shard] = std::make_unique<CEMailOneAttachmentManager>(folder, shard);
}

// A hash of 27 leads to package 7. With another hash function or number of packages, parts already
// stored would be looked for in the wrong one.
CEMailOneAttachmentManager& CEMailAttachmentManager::ShardOf(const std::string& key) {
    return *m_shards[CityHash64(key) % m_shards.size()];
}

} // namespace Varnu::PluginNS
