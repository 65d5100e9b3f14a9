#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "platform/viewkit/Browser.h"

#include <boost/weak_ptr.hpp>

#include <string>

namespace Varnu::UI {

class CChromeView;

// Takes the calls of a page: commands, requests for data, and requests to a few fixed paths. Its view holds
// it. UI thread.
class CJavascriptCallbackImpl : public CBaseMiniComImplT<CJavascriptCallbackImpl, IJavascriptCallback>,
                                public CBaseContextObject {
public:
    CJavascriptCallbackImpl(const boost::shared_ptr<CEMailContext>& context,
                            const boost::weak_ptr<CChromeView>& view)
        : CBaseContextObject(context)
        , m_view(view) {}

    void OnCall(const char* name, const char* text, bool* handled, IJavascriptCallbackAsync* reply) override;

private:
    const boost::weak_ptr<CChromeView> m_view;
};

// Any thread. The reply may be null.
void AnswerPage(const CMiniComPointerT<IJavascriptCallbackAsync>& reply, const std::string& text);

} // namespace Varnu::UI
