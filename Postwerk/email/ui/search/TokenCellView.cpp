/*
 * Draws one search token as a labelled text with a delete button and a right-click menu, both of
 * which run the callback given with the text. The token's type is an index into one table, which
 * yields the label to show and the key to search by.
 */
#include "Postwerk/email/ui/search/TokenCellView.h"

#include "DllUIWrapper/controls/menu/MenuCallback.h"
#include "DllUIWrapper/controls/menu/PopupXmlMenuWrapper.h"
#include "DllUIWrapper/form/XmlUIHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"

#include <iterator>

namespace Varnu::UI {
namespace {

// By search_token_t.
constexpr struct {
    const char* label;
    const char* key;
} kTypes[] = {
    {"Keyword:", "keyword"},
    {"From:", "from"},
    {"To:", "to"},
    {"Cc:", "cc"},
    {"Subject:", "subject"},
    {"Attachment:", "attachment"},
    {"Contact Person:", "person"},
    {"Contact Label:", "label"},
};

} // namespace

bool CTokenCellView::IsTokenType(int type) {
    return type >= 0 && type < int(std::size(kTypes));
}

void CTokenCellView::DoInit() {
    Attach(CXmlUIHelper::CreateXmlViewFromFile("email/combox_search_form_cell.xml"));
}

void CTokenCellView::OnAttach() {
    // The callback is read at the click, as SetInfo may set it after this. It may destroy the cell
    // and m_onDelete with it.
    m_delete.Attach(FindControl("btn"), [this] { CallCopy(m_onDelete); });
    m_title.Attach(FindControl("title"));
    m_title.SetRClick([this] {
        CPopupXmlMenuWrapper menu;
        menu.LoadMenu("email/search_token_right_menu.xml");
        menu.SetCallback(
            new CMenuFunction(_Guard(boost::function<void(int)>([this](int) { CallCopy(m_onDelete); }))));
        menu.PopupAtClick();
    });
}

// The type must have passed IsTokenType, as the table is read without a check.
void CTokenCellView::SetInfo(const std::wstring& text, int type, const Callback& onDelete) {
    m_text = text;
    m_type = type;
    m_onDelete = onDelete;
    m_title.SetText(LangUtils::GetMText(kTypes[type].label) + text);
}

const char* CTokenCellView::GetQueryKey() const {
    return kTypes[m_type].key;
}

} // namespace Varnu::UI
