#include "Postwerk/addrbook/ui/card/AbookContactCardManager.h"

#include "DllUIWrapper/helper/AtExitManager.h"
#include "Postwerk/addrbook/ui/card/ContactCardForm.h"
#include "Postwerk/addrbook/ui/card/GrpCntctCardForm.h"

#include <boost/make_shared.hpp>

namespace Varnu::UI {
namespace {

class CAbookContactCardManagerImpl : public IAbookContactCardManager {
public:
    void InitUI(ZQ::UI::IUIObject* host) override {
        m_host.Attach(host);
        m_nothing.Attach(m_host.FindControl("no_contact_card"));
        m_contact.InitUI(host);
        m_group.InitUI(host);
    }

    void ShowPeronalContactCard(const std::string& address) override {
        if (!__CanShow() || !m_group.Hide(false) || !__CanShow())
            return;
        m_nothing.SetVisible(0);
        m_contact.Show(address);
    }

    void ShowLabelContactCard(int labelId) override {
        if (!__CanShow())
            return;
        m_nothing.SetVisible(0);
        m_contact.Hide();
        m_group.Show(labelId);
    }

    void ShowStandAloneLabelContactCard(const ab_context_ptr& context, int labelId) override {
        IABGrpCntctCardStandAloneFormAction::CreateGrpCntctCardStandAloneForm(context)->ShowLabel(labelId);
    }

    bool Hide(bool force) override {
        if (!m_host.GetControl() || !m_group.Hide(force))
            return false;
        m_contact.Hide();
        m_nothing.SetVisible(1);
        return true;
    }

private:
    bool __CanShow() const { return m_host.GetControl() && GetABContext(); }

    void _OnContextChanged() override {
        m_group.Hide(true);
        m_contact.Hide();
        m_nothing.SetVisible(1);
        m_contact.SetABContext(GetABContext());
        m_group.SetABContext(GetABContext());
    }

    CPanelView m_host, m_nothing;
    CAddrBookContactCardForm m_contact;
    CAddrBookGrpCntctCardForm m_group;
};

boost::shared_ptr<IAbookContactCardManager> g_pCardManager;

} // namespace

boost::shared_ptr<IAbookContactCardManager> IAbookContactCardManager::CreateOrGet() {
    if (!g_pCardManager) {
        g_pCardManager = boost::make_shared<CAbookContactCardManagerImpl>();
        CAtExitManager::RegisterCallback([] { g_pCardManager.reset(); });
    }
    return g_pCardManager;
}

} // namespace Varnu::UI
