/*
 * Keeps one context for each account key and makes it on first use. The map is guarded by a mutex,
 * but work on a context is done outside the lock, on a copy of the list. At the program's exit
 * each context is finished while the toolkit still works; the destructor later finishes them again
 * and then frees them.
 */
#include "CloudFile/context/ContextManager.h"

#include "DllUIWrapper/helper/LazyInstance.h"
#include "DllUIWrapper/helper/SingletonSupport.h"
#include "DllUIWrapper/platform/PlatformUINotificationServiceWrapper.h"

#include <boost/make_shared.hpp>

#include <atomic>
#include <map>
#include <mutex>

namespace Varnu {
namespace {

class ContextManagerImpl : public IContextManager, public CLazyInstanceT<ContextManagerImpl> {
public:
    ContextManagerImpl() {
        // The threads use the toolkit, which is gone long before this library.
        static const auto atQuit =
            CSingletonSupportT<CPlatformUINotificationServiceWrapper>::GetInstance()->Add(
                "app.onexit", [this](IMiniComBase*) { __FinishAll(); });
    }
    ~ContextManagerImpl() override {
        // Free may only follow Finish, and this also covers a context that was made after the exit
        // notice.
        __FinishAll();
        for (const auto& [key, context] : m_contexts)
            context->Free();
    }

    context_ptr CreateOne(std::string key) override {
        const auto context = boost::make_shared<CEMailContext>(++m_lastId);
        if (!context->DoInit(key))
            return nullptr;
        const std::lock_guard lock(m_mutex);
        return m_contexts[key] = context;
    }

    context_ptr GetContext(const std::string& key) override {
        {
            // The lock ends with this block because CreateOne takes the same mutex, which isn't
            // recursive.
            const std::lock_guard lock(m_mutex);
            if (const auto found = m_contexts.find(key); found != m_contexts.end())
                return found->second;
        }
        return CreateOne(key);
    }

    std::vector<context_ptr> GetList() override {
        const std::lock_guard lock(m_mutex);
        std::vector<context_ptr> list;
        for (const auto& [key, context] : m_contexts)
            list.push_back(context);
        return list;
    }

    void Delete(const context_ptr& context) override {
        const std::lock_guard lock(m_mutex);
        // Compares the object and not its key, so deleting a context that CreateOne has replaced
        // leaves its successor in the map.
        std::erase_if(m_contexts, [&](const auto& entry) { return entry.second == context; });
    }

    void StopAll() override {
        for (const context_ptr& context : GetList())
            context->Stop();
    }

private:
    void __FinishAll() {
        for (const context_ptr& context : GetList())
            context->Finish();
    }

    std::atomic<int> m_lastId = 0;
    std::map<std::string, context_ptr> m_contexts;
    std::mutex m_mutex;
};

} // namespace
} // namespace Varnu

Varnu::IContextManager* G::ContextManager() {
    return Varnu::ContextManagerImpl::GetInstancePtr();
}
