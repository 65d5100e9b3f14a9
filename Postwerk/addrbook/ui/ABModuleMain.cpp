/*
 * Gives the rest of the program one door to the address book. A single object, made at the first
 * request, is the module, its UI part and its data part at once. Nearly every call looks up the
 * book of the given mail context, or of the current one if none is given, and hands the question
 * to the view, a popup form or a data provider made for that call. When a context is deleted, the
 * view lets go of its book.
 */
#include "Postwerk/addrbook/ui/ABModuleMain.h"

#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "Postwerk/addrbook/ui/AddrBookUIView.h"
#include "Postwerk/addrbook/ui/ContactsDataProvider.h"
#include "Postwerk/addrbook/ui/card/EMailInfoPopupForm.h"
#include "Postwerk/addrbook/ui/select/EmailSelectAddressForm.h"
#include "Postwerk/main/MainUISwitchMonitor.h"
#include "Postwerk/notify/GlobalNotificationManager.h"
#include "platform/viewkit/Window.h"

#include <boost/make_shared.hpp>

namespace Varnu {

using namespace PluginNS;

namespace {

// Must be owned by a shared pointer, as GetOrCreateABModule sees to, because both parts are handed
// out through shared_from_this.
class ABModuleMainImpl final : public IABModuleMain,
                               public IABModuleUIProvider,
                               public IABModuleDataProvider,
                               public boost::enable_shared_from_this<ABModuleMainImpl> {
public:
    using context_ptr = boost::shared_ptr<CEMailContext>;

    void Init(ZQ::UI::INativeWindow* mainWindow) override {
        m_button.Attach(mainWindow->FindControl("btn_contact"), [this] { ShowContactsListview(); });
        m_view->InitUI(mainWindow);
    }

    // The view gets its book before it is told to prepare the data. Without a book the view is
    // left with none, but m_current keeps the context before, which calls without a context still
    // use.
    void SetContext(const context_ptr& context) override {
        const auto book = CAddrBookContext::Of(context);
        m_view->SetABContext(book);
        if (book) {
            m_current = context;
            m_view->PrepareData();
        }
    }

    // This part and the data part are the module itself, so whoever holds one keeps the whole
    // object alive.
    boost::shared_ptr<IABModuleUIProvider> GetABModuleUIPart() override { return shared_from_this(); }
    boost::shared_ptr<IABModuleDataProvider> GetABModuleDataPart() override { return shared_from_this(); }

    void ShowContactsListview() override {
        // If the book is already showing, the caption isn't announced again.
        if (UI::CMainUISwitchMonitor::GetShowingType() == UI::view_addrbook)
            return;
        UI::CMainUISwitchMonitor::Show(UI::view_addrbook);
        G::GlobalNotificationManager()->onCaptionChanged.Fire(LangUtils::GetMText("Address Book"));
    }

    // Without a book no card appears, and the caller isn't told.
    void PopupContactCardFrom(const context_ptr& context, const std::string& name, const std::string& address,
                              bool readOnly) override {
        if (const auto book = __GetOrCreateABContext(context))
            UI::IEMailInfoPopupFormAction::ShowEMailInfo(book, name, address, readOnly);
    }

    void PopupContactCardFrom(const context_ptr& context, int labelId, bool readOnly) override {
        if (const auto book = __GetOrCreateABContext(context))
            UI::IEMailInfoPopupFormAction::ShowLabelInfo(book, labelId, readOnly);
    }

    // If there is no book, the form doesn't open and done is not called, so callers must not wait
    // for it.
    void PopupEmailAddrSelectForm(const context_ptr& context, UI::CXmlForm* parent, const list_ptr& list,
                                  const selected_t& done) override {
        if (const auto book = __GetOrCreateABContext(context))
            IEMailSelectAddressFormAction::Popup(book, parent, list, done, false);
    }

    void PopupEmailAddrSelectForm(const context_ptr& context, UI::CXmlForm* parent,
                                  const std::vector<std::string>& addresses,
                                  const selected_t& done) override {
        if (const auto book = __GetOrCreateABContext(context))
            IEMailSelectAddressFormAction::PopupForContactGroup(book, parent, addresses, done, false);
    }

    // The provider is a temporary that ends with this statement, so the load must not need it
    // afterwards. Without a book, done is never called.
    void AsyncGetAutoCompeleteFormData(const context_ptr& context, const query_t& query,
                                       const found_t& done) override {
        if (const auto book = __GetOrCreateABContext(context))
            IEmailContactsDataProvider(book).AsyncLoad(query, done);
    }

    boost::shared_ptr<CAddressExtInfo> GetAddressExtInfo(const context_ptr& context,
                                                         const std::string& address) override {
        return __Ask(context, &IEmailContactsDataProvider::GetContactPersonInfo, address);
    }

    boost::shared_ptr<CLabelExtInfo> GetLabelExtInfo(const context_ptr& context, int labelId) override {
        return __Ask(context, &IEmailContactsDataProvider::GetContactLabelInfo, labelId);
    }

    boost::shared_ptr<contactsSection_t> GetGroupExtInfo(const context_ptr& context, int groupId) override {
        return __Ask(context, &IEmailContactsDataProvider::GetContactSectionInfo, groupId);
    }

    boost::shared_ptr<contactsSection_t> GetVipGroupExtInfo(const context_ptr& context) override {
        return __Ask(context, &IEmailContactsDataProvider::GetContactVipSectionInfo);
    }

    // False also when there is no book, so it doesn't prove that the address was looked up.
    bool IsVip(const context_ptr& context, const std::string& address) override {
        return __Ask(context, &IEmailContactsDataProvider::IsVip, address);
    }

    bool HasNamesake(const context_ptr& context, const std::string& name,
                     const std::string& address) override {
        return __Ask(context, &IEmailContactsDataProvider::HasNamesake, name, address);
    }

    std::unordered_set<std::string> GetAddressExtInfoSet(const context_ptr& context) override {
        return __Ask(context, &IEmailContactsDataProvider::GetContactPersonInfoSet);
    }

private:
    // The given context goes first. m_current may have expired, and then a null context is asked
    // for its book.
    ab_context_ptr __GetOrCreateABContext(const context_ptr& context) const {
        return CAddrBookContext::Of(context ? context : m_current.lock());
    }

    // Takes a method of the provider and its arguments, and returns what that method returns.
    // Without a book the answer is an empty value of that type: a null pointer for
    // GetLabelExtInfo, false for IsVip, an empty set for GetAddressExtInfoSet. Callers of the
    // pointer ones must test for null.
    template <class Question, class... Args>
    std::invoke_result_t<Question, IEmailContactsDataProvider, Args...>
    __Ask(const context_ptr& context, Question question, const Args&... args) const {
        const auto book = __GetOrCreateABContext(context);
        if (!book)
            return {};
        return (IEmailContactsDataProvider(book).*question)(args...);
    }

    // Contexts other than the one on view may be deleted too, and those leave the view alone.
    // Release comes first, while the view still has its book.
    void __OnContextDeleted(int contextId) {
        if (!m_view->GetABContext() || m_view->GetABContext()->GetContextId() != contextId)
            return;
        m_view->Release();
        m_view->SetABContext(nullptr);
    }

    UI::CButton m_button;
    const boost::shared_ptr<UI::IAddrBookUIViewAction> m_view = UI::IAddrBookUIViewAction::CreateNew();
    // Weak, so that the module doesn't keep a closed account's context alive.
    boost::weak_ptr<CEMailContext> m_current;
    // Declared last, so it is made after m_view and destroyed before it: the callback uses m_view.
    UI::CTypedNotifyWrapper m_contextDeleted =
        G::GlobalNotificationManager()->onContextDeleted.Add([this](int id) { __OnContextDeleted(id); });
};

boost::shared_ptr<IABModuleMain> g_module;

} // namespace

// The test and the creation aren't locked, so first calls must not come from two threads at once.
boost::shared_ptr<IABModuleMain> IABModuleMain::GetOrCreateABModule() {
    if (!g_module) {
        g_module = boost::make_shared<ABModuleMainImpl>();
        // Registered once, with the creation. The module is let go among the exit callbacks and
        // doesn't wait for the destruction of globals, whose order between source files isn't
        // fixed.
        CAtExitManager::RegisterCallback([] { g_module.reset(); });
    }
    return g_module;
}

} // namespace Varnu
