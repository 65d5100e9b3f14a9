/*
 * Runs the search field: typed text becomes tokens, and each token added or deleted sends the
 * whole set out as a new query. Typing also brings up the hints, from which a token comes by click
 * or by Return. An active and an idle frame take turns on screen, and the field goes idle only
 * when it holds neither text nor tokens. The shown page decides whether a query goes to the
 * address book or to the mail search.
 */
#include "Postwerk/email/ui/search/TokenEditView.h"

#include "DllUIWrapper/controls/EditView.h"
#include "DllUIWrapper/controls/TextView.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/platform/DelayPostProxy.h"
#include "Postwerk/email/ui/search/EMailSearchHintForm.h"
#include "Postwerk/email/ui/search/TokenCellView.h"
#include "Postwerk/main/MainUISwitchMonitor.h"
#include "Postwerk/notify/GlobalNotificationManager.h"

#include <boost/algorithm/string/trim.hpp>
#include <boost/enable_shared_from_this.hpp>
#include <boost/make_shared.hpp>

#include <algorithm>

namespace Varnu::UI {
namespace {

constexpr int kIdleDelay = 100;
constexpr int kStateNormal = 1, kStateActive = 2;

bool IsAddrBookShown() {
    return CMainUISwitchMonitor::GetShowingType() == view_addrbook;
}

void SetState(const CBaseControl& frame, int state) {
    if (ZQ::UI::IUIObject* const control = frame.GetControl())
        control->SetState(state);
}

class CTokenEditView : public ITokenEditViewAction, public boost::enable_shared_from_this<CTokenEditView> {
public:
    void Attach(ZQ::UI::IUIObject* edit, ZQ::UI::IUIObject* tokenList, ZQ::UI::IUIObject* note,
                ZQ::UI::IUIObject* idleFrame, ZQ::UI::IUIObject* activeFrame) override {
        m_edit.Attach(edit);
        m_tokenRow.Attach(tokenList);
        m_note.Attach(note);
        m_idleFrame.Attach(idleFrame);
        m_activeFrame.Attach(activeFrame);

        m_idleFrame.SetOnClick([this] { SetFocus(true); });
        m_edit.SetOnKeyDownCallback([this](int key, bool* handled) { *handled = __OnKeyDown(key); });
        m_edit.SetOnTextChanged([this] { __OnTextChanged(); });
        // The field goes idle only if the focus is still elsewhere after the delay, so a brief
        // loss doesn't close it.
        m_edit.SetOnLoseFocusCallback([this](ZQ::UI::IUIObject*) { m_goIdle.StartDelayPost(kIdleDelay); });
        m_goIdle.SetCallback([this] {
            if (!__HasFocus())
                SetFocus(false);
        });

        const auto hub = G::GlobalNotificationManager();
        m_folderSwitched = hub->onEmailFolderSwitch.Add([this](int, int) { Clear(); });
        m_groupClicked = hub->onEMailGroupClicked.Add([this](int) {
            // A click on a group drops text that was only typed, but a search with tokens stays.
            if (m_tokens.empty())
                Clear();
        });
    }

    CEditView* GetEditor() override { return &m_edit; }

    void AddToken(const std::wstring& text, int type) override {
        // Any other number would read outside the table of token types.
        if (!CTokenCellView::IsTokenType(type))
            return;
        const auto token = boost::make_shared<CTokenCellView>();
        token->DoInit();
        // The callback holds a bare pointer: a shared one, stored in the token itself, would keep
        // the token alive for good.
        token->SetInfo(text, type, [this, cell = token.get()] { DeleteToken(cell); });
        m_tokens.push_back(token);
        m_tokenRow.AddChild(token->GetControl());
        m_edit.SetText(L"");
        __FireQuery();
        // Comes last, because the query's listeners can close the field and move the focus.
        m_edit.SetFocus();
    }

    void DeleteToken(CTokenCellView* cell) {
        const auto token = std::ranges::find(m_tokens, cell, &boost::shared_ptr<CTokenCellView>::get);
        if (token == m_tokens.end())
            return;
        // The control leaves the row while the cell is still held. Erasing gives up the field's
        // hold on the cell, so it is not to be used after that.
        m_tokenRow.RemoveChild(cell->GetControl());
        m_tokens.erase(token);
        m_edit.SetFocus();
        __FireQuery();
    }

    void Clear() override {
        m_edit.SetText(L"");
        m_tokens.clear();
        m_tokenRow.RemoveAndFreeAll();
        SetNote({});
        // Has to follow the emptying, as SetFocus(false) does nothing while text or tokens are
        // left.
        SetFocus(false);
        // The address book gets an empty query, which holds no words to search by; for mail no
        // query goes out from here.
        if (IsAddrBookShown())
            G::GlobalNotificationManager()->onSearchAddrBook.Fire({});
    }

    void SetFocus(bool focused) override {
        if (!focused && (!m_tokens.empty() || !m_edit.GetText().empty()))
            return;
        // The field is cleared with every conversation that is opened: the list must keep the keyboard then.
        const bool takeFocus = focused || __HasFocus();
        CPanelView& shown = focused ? m_activeFrame : m_idleFrame;
        CPanelView& hidden = focused ? m_idleFrame : m_activeFrame;
        SetState(m_idleFrame, kStateNormal);
        SetState(m_activeFrame, focused ? kStateActive : kStateNormal);
        // The one frame is shown and focused before the other is hidden, so the keyboard isn't
        // left in a frame that has vanished.
        shown.SetVisible(1);
        if (takeFocus)
            focused ? m_edit.SetFocus() : m_idleFrame.SetFocus();
        hidden.SetVisible(0);
    }

    void SetNote(const std::wstring& text) override {
        m_note.SetText(text);
        m_note.SetVisible(!text.empty());
    }

private:
    // The pop-up keeps the context it was built with, so it must not stay open for another.
    void _OnContextChanged() override { IEMailSearchHintFormAction::HideForm(); }

    bool __HasFocus() const { return m_edit.GetControl() && m_edit.GetControl()->HasFocus(); }
    std::wstring __GetTyped() const { return boost::trim_copy(m_edit.GetText()); }

    // True for a key that the edit box shall not see.
    bool __OnKeyDown(int key) {
        // Spaces count as text here, though Return ignores them: with a single space in the box,
        // Backspace goes to the box and not to the last token.
        const bool empty = m_edit.GetText().empty();
        switch (key) {
        case ZQ::Types::KeyBackspace:
        case ZQ::Types::KeyDelete:
            if (empty && !m_tokens.empty()) {
                DeleteToken(m_tokens.back().get());
                SetFocus(true); // the way back to the folder has closed the field, but the person is typing
            }
            return empty;
        case ZQ::Types::KeyReturn:
            __OnReturn();
            return true;
        case ZQ::Types::KeyUp:
        case ZQ::Types::KeyDown:
            // With text in the box the arrows belong to the hints. Without it, down leads into the
            // list if there are tokens or mail is shown.
            if (!empty)
                IEMailSearchHintFormAction::MoveSelectedItem(key == ZQ::Types::KeyDown);
            else if (key == ZQ::Types::KeyDown && (!m_tokens.empty() || CMainUISwitchMonitor::IsShowEmail()))
                CMainUISwitchMonitor::GoIntoList();
            return !empty;
        case ZQ::Types::KeyEscape:
        case ZQ::Types::KeyTab:
            IEMailSearchHintFormAction::HideForm();
            return false;
        }
        return false;
    }

    void __OnReturn() {
        const std::wstring typed = __GetTyped();
        if (typed.empty())
            return;
        // Read before hiding, as the selection goes with the pop-up.
        const auto hint = IEMailSearchHintFormAction::GetSelectedItem();
        IEMailSearchHintFormAction::HideForm();
        if (hint)
            AddToken(hint->tokenText, hint->tokenType);
        else
            AddToken(typed, IsAddrBookShown() ? token_person : token_keyword);
    }

    void __OnTextChanged() {
        const std::wstring typed = __GetTyped();
        if (typed.empty())
            return IEMailSearchHintFormAction::HideForm();
        if (!GetContext())
            return;
        // shared_from_this needs a shared owner, which CreateNew provides. The pop-up keeps only a
        // weak pointer, so it doesn't hold the field alive.
        IEMailSearchHintFormAction::ShowOrUpdateFor(GetContext(), shared_from_this(), typed);
        m_edit.SetFocus();
    }

    void __FireQuery() {
        SetNote({});
        IGlobalNotificationManager::query_t query;
        for (const auto& token : m_tokens) {
            // Tokens of one type share a key and are joined by spaces: From tokens ann and bob
            // give "ann bob" under from. Trimming takes away the space before the first.
            std::string& words = query[token->GetQueryKey()];
            words = boost::trim_copy(words + " " + CCodecConvertHelper::UnicodeToUtf8(token->GetTokenText()));
        }
        const auto hub = G::GlobalNotificationManager();
        if (IsAddrBookShown())
            return hub->onSearchAddrBook.Fire(query);
        // This can close the field before the search goes out; the query is already built by then
        // and doesn't change.
        hub->onEmailContentReturnToDefault.Fire();
        hub->onSearchEMail.Fire(query);
    }

    CEditView m_edit;
    CControlPanel m_tokenRow;
    CTextView m_note;
    CPanelView m_idleFrame, m_activeFrame;
    std::vector<boost::shared_ptr<CTokenCellView>> m_tokens;
    CDelayPostProxy m_goIdle;
    CTypedNotifyWrapper m_folderSwitched, m_groupClicked;
};

} // namespace

boost::shared_ptr<ITokenEditViewAction> ITokenEditViewAction::CreateNew() {
    return boost::make_shared<CTokenEditView>();
}

} // namespace Varnu::UI
