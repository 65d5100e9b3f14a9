/*
 * Stores and reads an account's parts, each call going to the package that its key selects. The
 * asynchronous pair is queued on the application loop through one poster; the other methods work
 * on the calling thread. Both ways share the packages but not the queue, so a Get right after an
 * AsyncSave may come before the part is stored.
 */
#include "Postwerk/email/model/part/EMailAttachmentSystemManager.h"

#include "DllUIWrapper/helper/file/FileActionUtils.h"
#include "DllUIWrapper/loop/AppLoop.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/context/PathManager.h"
#include "Postwerk/email/model/part/EMailOneAttachmentManager.h"

#include <boost/make_shared.hpp>

namespace Varnu::PluginNS {

boost::shared_ptr<IEMailAttachmentSystemManager>
IEMailAttachmentSystemManager::CreateOne(const boost::shared_ptr<CEMailContext>& context) {
    const auto services = context->AppRes();
    if (!services)
        return nullptr;
    return boost::make_shared<IEMailAttachmentSystemManager>(context,
                                                             services->PathManager()->GetPrivateFolder());
}

IEMailAttachmentSystemManager::IEMailAttachmentSystemManager(const boost::shared_ptr<CEMailContext>& context,
                                                             const std::wstring& folder)
    : CBaseContextObject(context)
    , m_packages(std::make_shared<CEMailAttachmentManager>(folder))
    , m_poster(LoopNS::CDbLoop::GetInstance()->GetLoop()) {}

void IEMailAttachmentSystemManager::__Post(const boost::function<void()>& task) {
    LoopNS::CDbLoop::GetInstance()->Check();
    m_poster.Post(task);
}

void IEMailAttachmentSystemManager::AsyncGet(const std::string& key, const get_callback_t& done) {
    // The task holds the packages themselves and not this object, so it can still run after the
    // manager is gone.
    __Post([packages = m_packages, key, done] {
        std::string name;
        // Null means missing. A stored part without bytes gives an empty string, so it is reported
        // as found.
        const bytes_t bytes = packages->ShardOf(key).Get(key, name);
        if (done)
            done(bytes != nullptr, name, bytes);
    });
}

void IEMailAttachmentSystemManager::AsyncSave(const std::string& key, const std::string& name,
                                              const bytes_t& bytes, const boost::function<void(bool)>& done) {
    // Only the pointer to the bytes is copied, so the caller must leave the string unchanged until
    // the task has run.
    __Post([packages = m_packages, key, name = FileActionUtils::GetSafeFileName(name), bytes, done] {
        // Null bytes store nothing and answer false; the test has to stand before the dereference.
        const bool saved = bytes && packages->ShardOf(key).Save(key, name, *bytes);
        if (done)
            done(saved);
    });
}

// These wait for their own package only, not for whatever else the application loop has to do.
bool IEMailAttachmentSystemManager::Get(const std::string& key, std::string& name, bytes_t& bytes) {
    bytes = m_packages->ShardOf(key).Get(key, name);
    return bytes != nullptr;
}

bool IEMailAttachmentSystemManager::Save(const std::string& key, const std::string& name,
                                         const std::string& bytes) {
    return m_packages->ShardOf(key).Save(key, FileActionUtils::GetSafeFileName(name), bytes);
}

bool IEMailAttachmentSystemManager::Delete(const std::string& key) {
    return m_packages->ShardOf(key).Delete(key);
}

bool IEMailAttachmentSystemManager::IsExists(const std::string& key) {
    return m_packages->ShardOf(key).IsExists(key);
}

} // namespace Varnu::PluginNS
