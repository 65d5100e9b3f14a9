/*
 * Keeps at most one open progress window for the picking up of contacts. CreateOrGet builds it or
 * returns the open one, UpdateUI fills it, and closing it clears the shared weak pointer, so the
 * next call builds a new one.
 */
#include "Postwerk/addrbook/ui/PickupContactsForm.h"

#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/controls/TextView.h"
#include "DllUIWrapper/form/XmlForm.h"

#include <boost/make_shared.hpp>

namespace Varnu::UI {
namespace {

// Weak, so this pointer doesn't keep a closed window alive.
boost::weak_ptr<IAddrBookPickupCntctsFormAction> s_form;

class CPickupContactsForm : public CXmlFormT<CPickupContactsForm>, public IAddrBookPickupCntctsFormAction {
public:
    CPickupContactsForm() : CXmlFormT("addrbook/pickup_contacts_form.xml") {}

    void BuildUI() override {
        CXmlFormT::BuildUI();
        m_progress.Attach(FindControl("progress_bar"));
        m_progress.SetRange(0, 100);
        m_message.Attach(FindControl("msg"));
    }

    // Reset here and not left to expire: a closing form may still be held by someone, and
    // CreateOrGet would hand it out again.
    void Closing(bool&) override { s_form.reset(); }

    void ShowForm() override { Show(); }
    void CloseForm() override { Close(); }

    void UpdateUI(const std::wstring& text, int percent) override {
        m_message.SetText(text);
        m_progress.SetPosition(percent);
    }

private:
    CProgressBar m_progress;
    CTextView m_message;
};

} // namespace

boost::shared_ptr<IAddrBookPickupCntctsFormAction> IAddrBookPickupCntctsFormAction::GetIfOpen() {
    return s_form.lock();
}

boost::shared_ptr<IAddrBookPickupCntctsFormAction> IAddrBookPickupCntctsFormAction::CreateOrGet() {
    if (const auto open = GetIfOpen())
        return open;
    const auto form = boost::make_shared<CPickupContactsForm>();
    // Built before it is published, since UpdateUI writes to controls that BuildUI attaches.
    form->BuildUI();
    s_form = form;
    return form;
}

} // namespace Varnu::UI
