#pragma once

#include <boost/shared_ptr.hpp>

#include <string>
#include <vector>

namespace Varnu {

class CEMailContext;

// The person's accounts, in the order that the person gave them, as "emails.json" keeps them. GetContext and
// GetList may be called on any thread.
class IContextManager {
public:
    using context_ptr = boost::shared_ptr<CEMailContext>;

    virtual ~IContextManager() = default;

    // Null when the folder holds no account.
    virtual context_ptr CreateOne(const std::string& folder) = 0;
    virtual context_ptr GetContext(int id) = 0;
    // UI thread, as everything about the current account. Null when there is none.
    virtual context_ptr GetCurrentContext() = 0;
    virtual void SetCurrentContext(const context_ptr& context) = 0;
    virtual std::vector<context_ptr> GetList() = 0;
    virtual void LoadFromCache() = 0; // application loop
    // For a login in progress, which passes it to UpdateContext or, given up, stops it.
    virtual context_ptr CreateTmpContext() = 0;
    virtual void UpdateContext(const context_ptr& context) = 0;   // application loop
    virtual void Delete(const context_ptr& context) = 0;          // UI thread
    virtual void SetDefault(const context_ptr& context) = 0;      // application loop
    virtual void StopAll() = 0;                                   // UI thread
    virtual void SetPos(const context_ptr& context, bool up) = 0; // application loop

    // Whether a deleted account still has its databases open there. UI thread.
    virtual bool IsBeingDeleted(const std::string& folder) = 0;
    // The last step of a deleted account. A folder that an account uses again stays.
    virtual void DeleteAccountFolder(const std::string& folder) = 0;

    // The program doesn't call what follows.
    virtual bool IsCurrentContext(int id) = 0;
};

} // namespace Varnu

namespace G {
// Lives until the at-exit manager ends.
Varnu::IContextManager* ContextManager();
} // namespace G
