#include "Postwerk/notify/ToastForm.h"

#include "DllUIWrapper/platform/DelayPostProxy.h"
#include "Postwerk/notify/MessageForm.h"

#include <boost/make_shared.hpp>

namespace Varnu::PluginNS {
namespace {

class CToastForm : public CMessageForm {
public:
    explicit CToastForm(int displayMs) : CMessageForm("toast_form.xml") {
        m_close.SetCallback([this] { Close(); });
        m_close.StartDelayPost(displayMs);
    }

private:
    CDelayPostProxy m_close;
};

} // namespace

void IToastFormAction::Show(const std::wstring& text, int displayMs, toast_icon_type_t) {
    boost::make_shared<CToastForm>(displayMs)->ShowText(text);
}

} // namespace Varnu::PluginNS
