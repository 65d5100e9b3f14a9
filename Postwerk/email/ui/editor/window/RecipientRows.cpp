#include "Postwerk/email/ui/editor/window/RecipientRows.h"

#include "DllUIWrapper/form/XmlForm.h"
#include "DllUIWrapper/helper/LangUtils.h"

namespace Varnu::PluginNS {
namespace {

std::string KeyOf(const CDraftAddressMetaInfo& entry) {
    return entry.GetEMail() + entry.GetText() + ":" + std::to_string(entry.GetLabelId());
}

std::multiset<std::string> Keys(const CDraftAddressMetaInfoList& list) {
    std::multiset<std::string> keys;
    for (const auto& entry : list.GetList())
        keys.insert(KeyOf(*entry));
    return keys;
}

} // namespace

void CRecipientRows::Attach(UI::CXmlForm& form, UI::CBaseControl& next) {
    for (auto row = m_rows.begin(); const std::string name : {"to", "cc", "bcc"}) {
        row->panel.Attach(form.FindControl(name + "_panel"));
        row->button.Attach(form.FindControl(name));
        row->button.SetOnClick([this, &form, row] { __SelectAddresses(form, *row); });
        row->editor.Attach(form.FindControl(name + "_list_host"), &form);
        row->editor.SetEditViewKeyDownCB([this, &next, row](int, bool* handled) {
            const bool rowFollows = row + 1 != m_rows.end() && row[1].panel.GetVisible() == 1;
            rowFollows ? row[1].editor.SetFocus() : next.SetFocus();
            *handled = true;
        });
        ++row;
    }
    m_bccBox.Attach(form.FindControl("folder_bccc"));
    m_bccBox.SetOnCheckChanged([this](bool checked) {
        m_rows[Bcc].panel.SetVisible(checked);
        if (checked)
            m_rows[Bcc].editor.SetFocus();
    });
}

void CRecipientRows::CallThemAttendees(bool attendees) {
    m_rows[To].button.SetText(LangUtils::GetMText(attendees ? "Required :" : "To  >>"));
    m_rows[Cc].button.SetText(LangUtils::GetMText(attendees ? "Optional :" : "Cc  >>"));
}

void CRecipientRows::UseCc(bool inUse, recipient_list_ptr& cache) {
    m_rows[Cc].panel.SetVisible(inUse);
    __SetInUse(m_rows[Cc], inUse, cache);
}

void CRecipientRows::UseBcc(bool inUse, recipient_list_ptr& cache) {
    const bool returns = inUse && cache && !cache->GetList().empty();
    m_rows[Bcc].panel.SetVisible(returns);
    m_bccBox.SetChecked(returns);
    m_bccBox.SetVisible(inUse);
    __SetInUse(m_rows[Bcc], inUse, cache);
}

void CRecipientRows::__SetInUse(row_t& row, bool inUse, recipient_list_ptr& cache) {
    if (!inUse && !cache) {
        cache = row.editor.GetAddressList();
        row.editor.ClearAll();
    } else if (inUse && cache) {
        for (const auto& recipient : cache->GetList())
            row.editor.AddItem(recipient); // also the labels of the account before this one
        row.editor.SetText(std::exchange(cache, nullptr));
    }
}

// The dialog leaves this window open for typing: who is added to the row meanwhile stays.
void CRecipientRows::__SelectAddresses(UI::CXmlForm& form, row_t& row) {
    const auto before = row.editor.GetExistAddressList();
    const auto take = [&row, known = Keys(*before)](const recipient_list_ptr& chosen) {
        const auto now = row.editor.GetExistAddressList();
        for (const auto& entry : now->GetList())
            if (chosen && entry->GetType() != CDraftAddressMetaInfo::type_text &&
                !known.contains(KeyOf(*entry)))
                chosen->Add(entry);
        if (chosen)
            row.editor.SetEMailAddressList(chosen);
        row.editor.SetFocus();
    };
    RecipientBook::Select(GetContext(), form, before,
                          m_life.Guard(std::function<void(const recipient_list_ptr&)>(take)));
}

void CRecipientRows::Load(CEMailDraftItemInfo& draft) {
    m_rows[To].editor.SetText(draft.GetTo());
    m_rows[Cc].editor.SetText(draft.GetCc());
    m_rows[Bcc].editor.SetText(draft.GetBcc());
}

void CRecipientRows::Commit() {
    for (row_t& row : m_rows)
        row.editor.GetAddressList();
}

void CRecipientRows::Store(CEMailDraftItemInfo& draft) const {
    draft.SetTo(m_rows[To].editor.GetExistAddressList());
    draft.SetCc(m_rows[Cc].editor.GetExistAddressList());
    draft.SetBcc(m_rows[Bcc].editor.GetExistAddressList());
}

bool CRecipientRows::Differs(CEMailDraftItemInfo& draft) const {
    const auto differs = [this](Field field, const recipient_list_ptr& stored) {
        return Keys(*m_rows[field].editor.GetExistAddressList()) != Keys(*stored);
    };
    return differs(To, draft.GetTo()) || differs(Cc, draft.GetCc()) || differs(Bcc, draft.GetBcc());
}

void CRecipientRows::_OnContextChanged() {
    for (row_t& row : m_rows)
        row.editor.SetContext(GetContext());
}

} // namespace Varnu::PluginNS
