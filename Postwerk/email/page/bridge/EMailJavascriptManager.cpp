/*
 * Connects a browser view to an account. Init enters the account under the view's browser id in
 * the table behind BrowseIdToCtxIdManager, and gives the view its menu handler, two script
 * callbacks and a navigation filter. A later change of account goes to the page's callback and to
 * the table, and the destructor removes the entry. The filter lets PageLinks decide about
 * addresses.
 */
#include "Postwerk/email/page/bridge/EMailJavascriptAction.h"

#include "DllUIWrapper/wrapper/ChromeView.h"
#include "DllUIWrapper/wrapper/OSCallManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/page/BrowseIdToCtxIdManager.h"
#include "Postwerk/email/page/bridge/JavascriptCallback.h"
#include "Postwerk/email/page/bridge/PageContextMenu.h"
#include "Postwerk/email/page/bridge/PageLinks.h"
#include "Postwerk/jsplugin/JSPluginCallback.h"

namespace Varnu::UI {
namespace {

class CEMailJavascriptManager : public IEMailJavascriptAction,
                                public boost::enable_shared_from_this<CEMailJavascriptManager> {
public:
    using IEMailJavascriptAction::IEMailJavascriptAction;
    ~CEMailJavascriptManager() override { G::BrowseIdToCtxIdManager()->Remove(m_browserId); }

    void Init(const boost::shared_ptr<CChromeView>& view) override;
    // A page's calls name their conversation and folder themselves.
    void SetDataContext(int, int) override {}
    void SetChatPop(bool) override {}
    void DisabledUrlFilter(bool disabled) override { m_filterDisabled = disabled; }

    bool IsUrlFilterDisabled() const { return m_filterDisabled; }

private:
    // Before Init there is neither a callback nor a browser id, so nothing is passed on; Init
    // starts from the context of that moment.
    void _OnContextChanged() override {
        if (!m_callback)
            return;
        m_callback->SetContext(GetContext());
        BindBrowseIdToCtxId();
    }
    void BindBrowseIdToCtxId() {
        G::BrowseIdToCtxIdManager()->Push(m_browserId, GetContext() ? GetContext()->GetContextId() : -1);
    }

    bool m_filterDisabled = false;
    int m_browserId = 0; // kept, as the view's control may go first
    boost::shared_ptr<CChromeView> m_view;
    CMiniComPointerT<CJavascriptCallbackImpl> m_callback;
};

// Goes on filtering when its bridge has gone.
class HtmlUriFilterCallback : public CBaseMiniComImplT<HtmlUriFilterCallback, IBrowseNavigateFilter> {
public:
    // The bridge holds the view and the view is given this filter, so a strong pointer here could
    // close a ring that keeps all three alive.
    explicit HtmlUriFilterCallback(const boost::weak_ptr<CEMailJavascriptManager>& bridge)
        : m_bridge(bridge) {}

    void HandleJumpTo(const char* url, bool* handled) override {
        const auto bridge = m_bridge.lock();
        // While the filter is disabled, Follow is not called at all. Without a bridge it is called
        // with a null context.
        if (!(bridge && bridge->IsUrlFilterDisabled()) && __HandleUrl(url))
            *handled = true;
    }
    void HandlePopup(const char* url, bool*) override {
        if (!__HandleUrl(url))
            OSCallWrapper::OpenLink(url);
    }

private:
    bool __HandleUrl(const std::string& url) const {
        const auto bridge = m_bridge.lock();
        return PageLinks::Follow(bridge ? bridge->GetContext() : nullptr, url);
    }

    const boost::weak_ptr<CEMailJavascriptManager> m_bridge;
};

// weak_from_this needs a shared_ptr that already owns the bridge, so this work can't move into the
// constructor. The browser id must be read before BindBrowseIdToCtxId uses it.
void CEMailJavascriptManager::Init(const boost::shared_ptr<CChromeView>& view) {
    m_view = view;
    m_browserId = view->GetBrowserId();
    m_callback = new CJavascriptCallbackImpl(GetContext(), view);
    BindBrowseIdToCtxId();
    // A view without a control takes no reference.
    const CMiniComPointerT<IChromeContextMenuHandler> menus = new ChromeContextMenuHandlerImpl(view);
    const CMiniComPointerT<IJavascriptCallback> plugins = new CJSPluginCallbackImpl;
    const CMiniComPointerT<IBrowseNavigateFilter> filter = new HtmlUriFilterCallback(weak_from_this());
    view->SetContextMenuHandler(menus.Get());
    view->AddJavaCallback(plugins.Get());
    view->AddJavaCallback(m_callback.Get());
    view->SetBrowseNavigateFilter(filter.Get());
}

} // namespace

boost::shared_ptr<IEMailJavascriptAction>
CreateEMailJavascriptAction(const boost::shared_ptr<CEMailContext>& context) {
    return boost::make_shared<CEMailJavascriptManager>(context);
}

} // namespace Varnu::UI
