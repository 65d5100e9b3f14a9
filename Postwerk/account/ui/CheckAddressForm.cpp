#include "Postwerk/account/ui/CheckAddressForm.h"

#include "DllUIWrapper/controls/TextView.h"
#include "DllUIWrapper/form/XmlForm.h"
#include "DllUIWrapper/helper/BindWeak.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/account/AddrAuthQueue.h"

#include <boost/make_shared.hpp>

namespace Varnu::UI {
namespace {

// In milliseconds. A window that goes before the system has seen it takes the keyboard along.
constexpr int kShown = 300;

class CCheckAddressForm : public CXmlFormT<CCheckAddressForm> {
public:
    explicit CCheckAddressForm(const boost::function<void(int)>& callback)
        : CXmlFormT("setting/addr_check_tips.xml")
        , m_callback(callback) {}

    void BuildUI() override {
        CXmlFormT::BuildUI();
        m_message.Attach(FindControl("msg"));
        m_message.SetText(LangUtils::GetMText("Detect address connect ..."));
        TopMost();
    }
    void OnClosed() override { m_callback.clear(); }
    void OnResult(int result) {
        const auto callback = m_callback;
        Close();
        CallCopy(callback, result);
    }

private:
    CTextView m_message;
    boost::function<void(int)> m_callback;
};

} // namespace

void PopupCheckAddressForm(CXmlForm* parent, const std::string& address,
                           const boost::function<void(int)>& callback) {
    const auto form = boost::make_shared<CCheckAddressForm>(callback);
    G::AddrAuthQueue()->Push(address, [weak = form->weak_from_this()](int result) {
        UILoop::DelayPost(BindWeak(weak, &CCheckAddressForm::OnResult, result), kShown);
    });
    form->BuildUI();
    form->ShowModal(parent);
}

} // namespace Varnu::UI
