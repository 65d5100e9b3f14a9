#pragma once

#include "CloudFile/context/EMailContext.h"

#include <vector>

namespace Varnu {

// The accounts that have used their cloud files in this run, by the names of their folders. The first call
// comes from the UI thread.
class IContextManager {
public:
    virtual ~IContextManager() = default;

    virtual context_ptr CreateOne(std::string key) = 0;         // in the place of one that is there
    virtual context_ptr GetContext(const std::string& key) = 0; // made on first use
    virtual std::vector<context_ptr> GetList() = 0;
    virtual void Delete(const context_ptr& context) = 0;
    virtual void StopAll() = 0;
};

} // namespace Varnu

namespace G {
Varnu::IContextManager* ContextManager();
} // namespace G
