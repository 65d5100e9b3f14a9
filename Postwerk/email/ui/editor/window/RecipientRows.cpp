/*
 * Keeps three address rows, their buttons and the Bcc box in step, and moves recipients between
 * them and a draft. A row's inUse flag decides, through __List, whether its recipients count,
 * while the visibility of its panel is a separate matter. Switching a row off leaves its editor
 * filled, but Store and Differs then see an empty list. Attach comes first, since it binds the
 * controls that the other methods work on.
 */
#include "Postwerk/email/ui/editor/window/RecipientRows.h"

#include "DllUIWrapper/dlg/ToastDialog.h"
#include "DllUIWrapper/form/XmlForm.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "Postwerk/helper/JoinChanges.h"

#include <boost/make_shared.hpp>

namespace Varnu::PluginNS {
namespace {

std::string KeyOf(const CDraftAddressMetaInfo& entry) {
    return entry.GetEMail() + entry.GetText() + ":" + std::to_string(entry.GetLabelId());
}

// A multiset ignores the order but counts duplicates, so removing one of two equal entries is a
// difference.
std::multiset<std::string> Keys(const CDraftAddressMetaInfoList& list) {
    std::multiset<std::string> keys;
    for (const auto& entry : list.GetList())
        keys.insert(KeyOf(*entry));
    return keys;
}

} // namespace

void CRecipientRows::Attach(UI::CXmlForm& form, UI::CBaseControl& next) {
    // The names follow the order of Field, by which the rows are indexed elsewhere.
    for (auto row = m_rows.begin(); const std::string name : {"to", "cc", "bcc"}) {
        row->panel.Attach(form.FindControl(name + "_panel"));
        row->button.Attach(form.FindControl(name), [this, &form, row] { __SelectAddresses(form, *row); });
        row->editor.Attach(form.FindControl(name + "_list_host"), &form);
        row->editor.SetEditViewKeyDownCB([this, &next, row](int, bool* handled) {
            // Looks just at the row that comes directly after: while Cc is hidden, To hands the
            // keyboard to `next`. The test for the last row has to come before row[1] is read.
            const bool rowFollows = row + 1 != m_rows.end() && row[1].panel.GetVisible() == 1;
            rowFollows ? row[1].editor.SetFocus() : next.SetFocus();
            *handled = true;
        });
        ++row;
    }
    m_bccBox.Attach(form.FindControl("folder_bccc"));
    m_bccBox.SetOnCheckChanged([this](bool checked) {
        __ShowBcc(checked);
        // Asks the box and not `checked`, because __ShowBcc ticks it again if the row still has
        // recipients.
        if (m_bccBox.IsChecked())
            m_rows[Bcc].editor.SetFocus();
    });
}

void CRecipientRows::CallThemAttendees(bool attendees) {
    m_rows[To].button.SetText(LangUtils::GetMText(attendees ? "Required :" : "To  >>"));
    m_rows[Cc].button.SetText(LangUtils::GetMText(attendees ? "Optional :" : "Cc  >>"));
}

void CRecipientRows::UseCc(bool inUse) {
    m_rows[Cc].inUse = inUse;
    m_rows[Cc].panel.SetVisible(inUse);
}

void CRecipientRows::UseBcc(bool inUse) {
    // Has to run before inUse changes, since __List gives an empty list for a row out of use. For
    // the same reason a second call with false shows no second message.
    if (!inUse && !__List(m_rows[Bcc])->GetList().empty())
        UI::Dlg::CToastDialog::ShowMessage(LangUtils::GetMText("Nobody in Bcc gets this mail now."));
    m_rows[Bcc].inUse = inUse;
    m_bccBox.SetVisible(inUse);
    // Reads the inUse set above. A row that comes back with recipients shows up by itself, an
    // empty one stays hidden.
    __ShowBcc(false);
}

// Whoever gets the mail is in sight.
void CRecipientRows::__ShowBcc(bool wanted) {
    const bool shown = m_rows[Bcc].inUse && (wanted || !__List(m_rows[Bcc])->GetList().empty());
    m_rows[Bcc].panel.SetVisible(shown);
    m_bccBox.SetChecked(shown);
}

recipient_list_ptr CRecipientRows::__List(const row_t& row) {
    return row.inUse ? row.editor.GetExistAddressList() : boost::make_shared<CDraftAddressMetaInfoList>();
}

// The dialog leaves this window open for typing, and for another dialog.
void CRecipientRows::__SelectAddresses(UI::CXmlForm& form, row_t& row) {
    const auto before = row.editor.GetExistAddressList();
    // The row can change while the dialog is open, so the answer is merged from three sets: the
    // keys at the opening, those chosen and those there now. The account is also that of the
    // opening. A null answer leaves the row as it is and just returns the focus.
    const auto take = [&row, account = GetContext(),
                       known = Keys(*before)](const recipient_list_ptr& chosen) {
        if (chosen) {
            const auto now = row.editor.GetExistAddressList();
            const auto joined = JoinChanges(known, Keys(*chosen), Keys(*now));
            const auto list = boost::make_shared<CDraftAddressMetaInfoList>();
            for (const auto& entry : now->GetList()) // also one that was entered under another account
                joined.contains(KeyOf(*entry)) ? list->Add(entry) : row.editor.RemoveItem(*entry);
            for (const auto& entry : chosen->GetList())
                if (joined.contains(KeyOf(*entry)))
                    list->Add(entry);
            row.editor.SetEMailAddressList(list, account);
        }
        row.editor.SetFocus();
    };
    // The callback refers to a row inside this object and may come late, hence the guard.
    RecipientBook::Select(GetContext(), form, before,
                          m_life.Guard(std::function<void(const recipient_list_ptr&)>(take)));
}

void CRecipientRows::Load(CEMailDraftItemInfo& draft) {
    m_rows[To].editor.SetText(draft.GetTo());
    m_rows[Cc].editor.SetText(draft.GetCc());
    m_rows[Bcc].editor.SetText(draft.GetBcc());
}

// Called for the effect on the editors, so the returned lists are dropped. Rows out of use are
// included.
void CRecipientRows::Commit() {
    for (row_t& row : m_rows)
        row.editor.GetAddressList();
}

void CRecipientRows::Store(CEMailDraftItemInfo& draft) const {
    draft.SetTo(__List(m_rows[To]));
    draft.SetCc(__List(m_rows[Cc]));
    draft.SetBcc(__List(m_rows[Bcc]));
}

// Compares with what Store would write: if the draft has a Bcc recipient and that row is out of
// use, the two differ.
bool CRecipientRows::Differs(CEMailDraftItemInfo& draft) const {
    const auto differs = [this](Field field, const recipient_list_ptr& stored) {
        return Keys(*__List(m_rows[field])) != Keys(*stored);
    };
    return differs(To, draft.GetTo()) || differs(Cc, draft.GetCc()) || differs(Bcc, draft.GetBcc());
}

void CRecipientRows::_OnContextChanged() {
    for (row_t& row : m_rows)
        row.editor.SetContext(GetContext());
}

} // namespace Varnu::PluginNS
