#pragma once

#include "DllUIWrapper/helper/SingletonSupport.h"

#include <boost/shared_ptr.hpp>

#include <unordered_set>

namespace Varnu {
class CEMailContext;
}

namespace Varnu::PluginNS {

class IEMailUIFormSectionManager;

class IEMailUIPart {
public:
    virtual ~IEMailUIPart() = default;
    virtual void ShowAddrList(boost::shared_ptr<CEMailContext> context,
                              const std::unordered_set<int>& addressIds) = 0;
    virtual void ShowDefaultContactView(boost::shared_ptr<CEMailContext> context) = 0;
    virtual void ShowDefaultPage() = 0;
};

// The way into the main window's mail area for code outside of it. Without a mail area nothing happens. UI
// thread.
class CEMailPlugin : public CSingletonSupportT<CEMailPlugin> {
public:
    void Init(IEMailUIFormSectionManager* sectionManager); // not owned; null before it goes
    IEMailUIPart* UIPart();
    void Stop() {}
};

} // namespace Varnu::PluginNS
