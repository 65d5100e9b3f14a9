/*
 * Runs the main window's page of contacts: four buttons, the list, the cards and the search, for
 * the book that is its context. InitUI comes first, since it makes the list and the cards; until
 * then PrepareData, Release and a change of context do nothing. Picking up and importing disable
 * the buttons while they run and end through weak references, so a page that has gone is left
 * alone. An import goes from the pop-up to the file dialog, is read on the file loop and comes
 * back to the UI loop to be stored.
 */
#include "Postwerk/addrbook/ui/AddrBookUIView.h"

#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/dlg/FileDialogs.h"
#include "DllUIWrapper/form/PopupBaseForm.h"
#include "DllUIWrapper/helper/BindWeak.h"
#include "DllUIWrapper/loop/FileLoop.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/addrbook/model/AddrBookAppResource.h"
#include "Postwerk/addrbook/model/ContactPersonManager.h"
#include "Postwerk/addrbook/model/VCardImport.h"
#include "Postwerk/addrbook/ui/AddrBookTexts.h"
#include "Postwerk/addrbook/ui/DropDown.h"
#include "Postwerk/addrbook/ui/PickupContactsForm.h"
#include "Postwerk/addrbook/ui/card/AbookContactCardManager.h"
#include "Postwerk/addrbook/ui/edit/ContactEditForm.h"
#include "Postwerk/addrbook/ui/list/AddrBookListView.h"
#include "Postwerk/addrbook/ui/list/BuddyMenus.h"
#include "Postwerk/notify/GlobalNotificationManager.h"

#include <boost/algorithm/string/join.hpp>

#include <array>

namespace Varnu::UI {

using namespace AddrBook;
using LangUtils::GetMText;
using PluginNS::vcard_import_t;

namespace {

class CMoreFuncDropDownForm : public CPopupBaseFormT<CMoreFuncDropDownForm> {
public:
    explicit CMoreFuncDropDownForm(const CBaseControl::Callback& importFiles)
        : CPopupBaseFormT("addrbook/contact_more_func_down_form.xml") {
        // Closes before it posts: the callback opens a file dialog, which then starts from a later
        // turn of the loop, outside the click handler of a pop-up that is going away.
        m_import.Attach(FindControl("btn_import_vcf"), [this, importFiles] {
            Close();
            UILoop::Post(importFiles);
        });
    }

    void OnOpened() override { m_import.SetFocus(); }
    void OnLostFocus() override { Close(); }
    void KeyDown(const ZQ::Types::NativeWindowKeyInfo& info, bool& handled) override {
        handled = _CloseOnEscape(info);
    }

private:
    CButton m_import;
};

void TellWhatWasLeftOut(const vcard_import_t& found) {
    std::vector<std::wstring> lines;
    // Shows the bare file name: "/home/a/b.vcf" becomes "b.vcf". Without a slash rfind gives npos,
    // and npos + 1 is 0, so the whole text stays.
    for (const std::wstring& path : found.refusedFiles)
        lines.push_back(AnyFormatString(GetMText("%1% is not a vCard file, or cannot be read."),
                                        path.substr(path.rfind('/') + 1)));
    if (found.endlessCards)
        lines.push_back(
            AnyFormatString(GetMText("Cards that are too long were not imported: %1%"), found.endlessCards));
    if (found.cardsWithoutAddress)
        lines.push_back(AnyFormatString(GetMText("Cards without an email address were not imported: %1%"),
                                        found.cardsWithoutAddress));
    if (found.cardsOfKnownAddresses)
        lines.push_back(AnyFormatString(
            GetMText("Cards whose email addresses already belong to a contact were not imported: %1%"),
            found.cardsOfKnownAddresses));
    // All reasons share one message box, and an import that left nothing out shows none.
    if (!lines.empty())
        Tell(boost::join(lines, L"\n"));
}

class CAddrBookUIView : public IAddrBookUIViewAction, public boost::enable_shared_from_this<CAddrBookUIView> {
public:
    void InitUI(ZQ::UI::INativeWindow* window) override {
        m_window = window;
        // Without a window m_list stays null, which is the sign by which the other methods know
        // that there is nothing to show.
        if (!window)
            return;
        const auto find = [window](const char* name) { return window->FindControl(name); };
        // The context is looked up at the click, not when the button is bound. Without a book the
        // click does nothing, so the actions may use GetABContext() unchecked.
        const auto bind = [&](CButton& button, const char* name, void (CAddrBookUIView::*action)()) {
            button.Attach(find(name), [this, action] {
                if (GetABContext())
                    (this->*action)();
            });
        };
        bind(m_buttons[0], "btn_add_new_contact", &CAddrBookUIView::__AddContact);
        bind(m_buttons[1], "btn_add_new_contact_grp", &CAddrBookUIView::__AddContactGroup);
        bind(m_buttons[2], "btn_import_contacts", &CAddrBookUIView::__PickUpContacts);
        bind(m_buttons[3], "btn_more_func", &CAddrBookUIView::__ShowMore);
        m_list = IAddrBookListViewAction::CreateNew(find("addrbook_listview"));
        m_cards = IAbookContactCardManager::CreateOrGet();
        m_cards->InitUI(find("addrbook_right"));
        // Added after the list has been made, because the handler uses m_list without a check.
        m_search = G::GlobalNotificationManager()->onSearchAddrBook.Add(
            [this](const auto& query) { m_list->Filter(query); });
        // A context that was set before this call found no list and went no further, so it is
        // handed on now.
        _OnContextChanged();
    }

    void PrepareData() override {
        if (m_list)
            m_list->ShowAddrListView();
    }

    void Release() override {
        if (!m_list)
            return;
        m_cards->Hide(true);
        m_list->Release();
    }

private:
    void _OnContextChanged() override {
        if (!m_list)
            return;
        m_list->SetABContext(GetABContext());
        m_cards->SetABContext(GetABContext());
    }

    // Every call with true needs a later one with false on each way out, or the buttons stay
    // disabled and the list keeps its loading state.
    void __SetBusy(bool busy) {
        for (CButton& button : m_buttons)
            button.SetEnabled(!busy);
        busy ? m_list->ShowLoading() : m_list->Refresh();
    }

    void __AddContact() {
        const auto form = IABDetailInfoCardFormAction::CreateNew(GetABContext());
        // Binds the book for which the form was opened. The person may be saved after the page has
        // turned to another account, and __ShowPerson then leaves the list as it is, since the id
        // belongs to the other book.
        form->SetOnCreated(BindWeak(weak_from_this(), &CAddrBookUIView::__ShowPerson, GetABContext()));
        form->ShowAddNewPerson();
    }
    void __ShowPerson(const ab_context_ptr& book, int personId) {
        if (book == GetABContext())
            m_list->ShowPerson(personId);
    }
    void __AddContactGroup() { CBuddyMenus(GetABContext()).NewLabel({}); }

    void __PickUpContacts() {
        using Form = IAddrBookPickupCntctsFormAction;
        // Asked before __SetBusy(true), so that leaving here has nothing to undo.
        const auto data = IAddrBookListDataAction::GetAddrBookDataAction(GetABContext());
        if (!data)
            return;
        data->MigrateAgainWhenSentMailHasCome();
        __SetBusy(true);
        const auto form = Form::CreateOrGet();
        form->UpdateUI(AnyFormatString(GetMText("Start picking up %1% data ..."), L""), 10);
        form->ShowForm();
        data->AsyncMigrateContacts([weak = weak_from_this()](bool done) {
            // After success the window stays 2 * 1000 = 2000 ms: one pause until the last text
            // comes and one to read it. After a failure it closes with no delay. It is looked up
            // again at that time, since the person may have closed it already.
            UILoop::DelayPost(
                [] {
                    if (const auto open = Form::GetIfOpen())
                        open->CloseForm();
                },
                done ? 2 * Form::kPause : 0); // the last text comes after one pause
            // The page is usable again at once; it doesn't wait for the progress window to close.
            BindWeak(weak, &CAddrBookUIView::__SetBusy, false)();
        });
    }

    void __ShowMore() {
        const auto form = boost::make_shared<CMoreFuncDropDownForm>(
            BindWeak(weak_from_this(), &CAddrBookUIView::__ChooseFiles));
        form->BuildUI();
        DropDown(*form, m_buttons[3].GetScreenRect());
    }

    // They go into the book that is shown now, whatever is shown when they have been read.
    void __ChooseFiles() {
        // GetABContext() is evaluated here, before the dialog opens, which ties the import to this
        // book.
        const auto import = BindWeak(weak_from_this(), &CAddrBookUIView::__ImportFiles, GetABContext());
        // This runs from a posted task, when the window may have gone. The button's control tells
        // whether m_window can still be used; if not, the dialog opens without an owner.
        Dlg::COpenFileDialog::Open(m_buttons[3].GetControl() ? m_window : nullptr, true, GetMText("*.vcf"),
                                   [import](bool, const std::vector<std::wstring>& paths) {
                                       if (!paths.empty())
                                           UILoop::Post([=] { import(paths); });
                                   });
    }

    void __ImportFiles(const ab_context_ptr& book, const std::vector<std::wstring>& paths) {
        __SetBusy(true);
        // Only the reading and parsing happen on the file loop. The page is held weakly and
        // touched only after the post back to the UI loop.
        G::FileLoop()->PostFileListProcessTask(paths, [weak = weak_from_this(), book](const auto& files) {
            const auto found = std::make_shared<vcard_import_t>(PluginNS::ReadVCardFiles(files));
            UILoop::Post(BindWeak(weak, &CAddrBookUIView::__StoreImported, book, found));
        });
    }

    void __StoreImported(const ab_context_ptr& book, const std::shared_ptr<vcard_import_t>& found) {
        const auto data = IAddrBookListDataAction::GetAddrBookDataAction(book);
        if (!data)
            return __SetBusy(false);
        // A card is known only if every one of its addresses has a contact. With two addresses,
        // one of them new, it doesn't count as known.
        const auto isKnown = [persons = book->ABAppRes()->ContactPersonManager()](const auto& card) {
            return std::ranges::all_of(card.addresses, [&](const auto& address) {
                return !!persons->GetContactPersonByAddr(address);
            });
        };
        // Must come before the persons are moved out below. It adds to the number that the reading
        // may have left there.
        found->cardsOfKnownAddresses += int(std::ranges::count_if(found->persons, isKnown));
        data->CreateNewPersonList(std::move(found->persons), [weak = weak_from_this(), found](const auto&) {
            // Lifts the busy state first, because the message waits for the person and the page
            // would stay disabled behind it. The counts are still there: only the persons were
            // moved out of found.
            BindWeak(weak, &CAddrBookUIView::__SetBusy, false)();
            TellWhatWasLeftOut(*found);
        });
    }

    ZQ::UI::INativeWindow* m_window = nullptr; // valid while the buttons have their controls
    std::array<CButton, 4> m_buttons;
    boost::shared_ptr<IAddrBookListViewAction> m_list;
    boost::shared_ptr<IAbookContactCardManager> m_cards;
    CTypedNotifyWrapper m_search;
};

} // namespace

boost::shared_ptr<IAddrBookUIViewAction> IAddrBookUIViewAction::CreateNew() {
    return boost::make_shared<CAddrBookUIView>();
}

} // namespace Varnu::UI
