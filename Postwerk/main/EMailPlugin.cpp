/*
 * Forwards requests from other parts of the program to the section manager through a single object
 * that holds a bare pointer to it, which CEMailPlugin::Init sets and clears.
 */
#include "Postwerk/main/EMailPlugin.h"

#include "Postwerk/main/EMailUIFormSectionManager.h"

namespace Varnu::PluginNS {
namespace {

class CDummyEMailUIPart : public IEMailUIPart, public CSingletonSupportT<CDummyEMailUIPart> {
public:
    // The account passed in isn't used here or in ShowDefaultContactView: the section manager acts
    // on the one it has.
    void ShowAddrList(boost::shared_ptr<CEMailContext>, const std::unordered_set<int>& addressIds) override {
        if (sectionManager)
            sectionManager->ShowAddrList(addressIds);
    }
    void ShowDefaultContactView(boost::shared_ptr<CEMailContext>) override {
        if (sectionManager)
            sectionManager->ShowDefaultContactView();
    }
    void ShowDefaultPage() override {
        if (sectionManager)
            sectionManager->ShowDefaultPage();
    }

    IEMailUIFormSectionManager* sectionManager = nullptr;
};

} // namespace

void CEMailPlugin::Init(IEMailUIFormSectionManager* sectionManager) {
    CDummyEMailUIPart::GetInstance()->sectionManager = sectionManager;
}

IEMailUIPart* CEMailPlugin::UIPart() {
    return CDummyEMailUIPart::GetInstance();
}

} // namespace Varnu::PluginNS
