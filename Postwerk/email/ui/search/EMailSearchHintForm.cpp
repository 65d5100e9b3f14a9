/*
 * Shows a pop-up list of search hints for a token field and hands the chosen one back as a token.
 * The static functions reach the open pop-up through a weak pointer: new text creates or refreshes
 * it, and the keyboard moves and reads its selection. The list draws its rows from an adapter that
 * holds the hints for the last text. A click adds the token straight to the field, whereas a hint
 * selected by keyboard is only returned to the caller.
 */
#include "Postwerk/email/ui/search/EMailSearchHintForm.h"

#include "DllUIWrapper/controls/EditView.h"
#include "DllUIWrapper/controls/TextView.h"
#include "DllUIWrapper/controls/table/LayoutCell.h"
#include "DllUIWrapper/controls/table/TableViewWrapper.h"
#include "DllUIWrapper/form/FormScreenUtils.h"
#include "DllUIWrapper/form/PopupBaseForm.h"
#include "Postwerk/email/ui/search/TokenEditView.h"

#include <boost/make_shared.hpp>

namespace Varnu::UI {
namespace {

using ZQ::UI::index_path_t;

// Both kinds of row fill the same two labels, and the derived struct adds only its layout. It
// passes itself as the argument, so that each layout has a cell type of its own.
template <class Cell>
class CHintCellT : public CLayoutCellT<Cell> {
public:
    static ZQ::UI::IUIObject* Show(const hintForm& hint, ZQ::UI::IUIObject* reused) {
        Cell* const cell = Cell::HandleView(reused);
        // Both texts are set each time, as a reused cell may still show another row.
        cell->m_label.SetText(hint.label);
        cell->m_text.SetText(hint.tokenText);
        return cell->GetControl();
    }

    void OnAttach() {
        m_label.Attach(this->FindControl("tokenType"));
        m_text.Attach(this->FindControl("label_text"));
    }

private:
    CTextView m_label, m_text;
};

struct CEMailSearchHintLabelView : CHintCellT<CEMailSearchHintLabelView> {
    static constexpr const char* kLayout = "email/cell/email_search_hint_label_cell.xml";
};

struct CEMailSearchHintInfoView : CHintCellT<CEMailSearchHintInfoView> {
    static constexpr const char* kLayout = "email/cell/email_search_hint_cell.xml";
};

class CEMailSearchHintFormSection : public ZQ::UI::ITableViewAdapter, public CBaseContextObject {
public:
    using CBaseContextObject::CBaseContextObject;

    void SetFilter(const std::wstring& text) {
        // The new text is stored and compared with the old one in a single step, so the same text
        // again doesn't go through addresses and mails anew.
        if (text != std::exchange(m_filter, text))
            m_hints = BuildSearchHints(GetContext(), text);
    }

    std::optional<hintForm> GetHint(int row) const {
        // A row outside the list gives nothing, such as -1, or 7 in a list of 7. The hint is a
        // copy, so it outlasts a rebuilt list.
        return row >= 0 && row < int(m_hints.size()) ? std::optional(m_hints[row]) : std::nullopt;
    }

    // The two layouts have heights of their own, so the rows are added up one by one: five
    // categories and two addresses make five heights of the one and two of the other.
    int GetTotalHeight() {
        int height = 0;
        for (int row = 0; row < GetRowCount(0); ++row)
            height += GetItemHeight({0, row});
        return height;
    }

    int GetSectionCount() override { return 1; }
    int GetRowCount(int) override { return int(m_hints.size()); }
    ZQ::UI::item_id_t GetItemId(index_path_t path) override { return path.row + 1; }
    // A negative row is no hint and gets 0, which is neither category (1) nor address (2). Other
    // rows must be below the row count.
    int GetViewType(index_path_t path) override { return path.row < 0 ? 0 : m_hints[path.row].viewType; }
    int GetSectionItemHeight(int) override { return 0; }
    int GetItemHeight(index_path_t path) override {
        return GetViewType(path) == hintForm::category ? CEMailSearchHintLabelView::GetHeight()
                                                       : CEMailSearchHintInfoView::GetHeight();
    }
    ZQ::UI::IUIObject* GetView(index_path_t path, ZQ::UI::IUIObject* reused) override {
        const auto hint = GetHint(path.row);
        if (!hint)
            return nullptr;
        return hint->viewType == hintForm::category ? CEMailSearchHintLabelView::Show(*hint, reused)
                                                    : CEMailSearchHintInfoView::Show(*hint, reused);
    }

private:
    std::wstring m_filter;
    std::vector<hintForm> m_hints;
};

class CEMailSearchHintForm : public CPopupBaseFormT<CEMailSearchHintForm> {
public:
    // The one that is open.
    static inline boost::weak_ptr<CEMailSearchHintForm> s_open;

    explicit CEMailSearchHintForm(const boost::shared_ptr<CEMailContext>& context)
        : CPopupBaseFormT("email/combox_search_form.xml")
        , m_section(context) {}
    // The section is declared after the table and so destroyed before it; the table has to let go
    // of its adapter first.
    ~CEMailSearchHintForm() override { m_table.SetAdapter(nullptr); }

    void BuildUI() override {
        CPopupBaseFormT::BuildUI();
        m_table.Attach(FindControl("email_search_hint_form"));
        m_table.EnableMultiSelect(false);
        m_table.SetAdapter(&m_section);
        m_table.SetListItemClick([this](index_path_t path) { __Pick(path.row); });
    }

    // A closed window lingers until the event loop frees it, and can't be shown again.
    void OnClosed() override {
        // An older window that closes late must not make a newer one forgotten.
        if (s_open.lock().get() == this)
            s_open.reset();
    }

    void SetHost(const boost::shared_ptr<ITokenEditViewAction>& field) { m_field = field; }

    void Filter(const std::wstring& text) {
        constexpr int kFrame = 10;
        // A selected row number belongs to the old hints. With nothing selected, Return takes the
        // text as typed.
        m_table.SelectIndexList({});
        m_section.SetFilter(text);
        Resize(GetWindowRect().width, m_section.GetTotalHeight() + kFrame);
        m_table.NotifyDataSetChanged();
    }

    void MoveSelectedItem(bool down) {
        // With nothing selected yet, down begins at the first row and up at the last, which is row
        // 6 of 7.
        if (GetSelectedItem())
            down ? m_table.SelectNext() : m_table.SelectPrevious();
        else
            m_table.SelectItem({0, down ? 0 : m_section.GetRowCount(0) - 1});
    }

    std::optional<hintForm> GetSelectedItem() const {
        index_path_t path;
        return m_table.GetSelectedIndex(&path) ? m_section.GetHint(path.row) : std::nullopt;
    }

private:
    void __Pick(int row) {
        // The hint is copied and the field locked up front, so both last through AddToken,
        // whatever that sets off.
        const auto hint = m_section.GetHint(row);
        const auto field = m_field.lock();
        if (!hint || !field)
            return;
        field->AddToken(hint->tokenText, hint->tokenType);
        Close();
    }

    CTableViewWrapper m_table;
    CEMailSearchHintFormSection m_section;
    boost::weak_ptr<ITokenEditViewAction> m_field;
};

} // namespace

void IEMailSearchHintFormAction::ShowOrUpdateFor(const boost::shared_ptr<CEMailContext>& context,
                                                 const boost::shared_ptr<ITokenEditViewAction>& field,
                                                 const std::wstring& text) {
    ZQ::UI::IUIObject* const edit = field->GetEditor()->GetControl();
    if (!edit)
        return;
    // An open pop-up keeps the context it was built with. The field hides it when its own context
    // changes, so that later text builds a new one.
    auto form = CEMailSearchHintForm::s_open.lock();
    if (!form) {
        CEMailSearchHintForm::s_open = form = boost::make_shared<CEMailSearchHintForm>(context);
        form->BuildUI();
    }
    form->SetHost(field);
    form->Filter(text);
    // The edit box moves to the right with every token; the hints stay under the frame around both.
    const ZQ::Types::ZQRect frame = CFormScreenUtils::GetScreenRect(edit->GetParent());
    // A frame at (200, 50) puts the pop-up at (190, 45).
    form->MoveTo(frame.x - 10, frame.y - 5);
    form->ShowNoActive();
}

void IEMailSearchHintFormAction::HideForm() {
    if (const auto form = CEMailSearchHintForm::s_open.lock())
        form->Close();
}

void IEMailSearchHintFormAction::MoveSelectedItem(bool down) {
    if (const auto form = CEMailSearchHintForm::s_open.lock())
        form->MoveSelectedItem(down);
}

std::optional<hintForm> IEMailSearchHintFormAction::GetSelectedItem() {
    const auto form = CEMailSearchHintForm::s_open.lock();
    return form ? form->GetSelectedItem() : std::nullopt;
}

} // namespace Varnu::UI
