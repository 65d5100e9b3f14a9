/*
 * Gives the search field its controls from the main window's layout and begins an empty search in
 * it.
 */
#include "Postwerk/email/ui/search/EMailSearchUIWrapper.h"

#include "DllUIWrapper/form/XmlForm.h"

namespace Varnu::PluginNS {

void CEMailSearchUIWrapper::Attach(UI::CXmlForm* form) {
    if (ZQ::UI::IUIObject* const active = form->FindControl("new_search_frame_layout"))
        m_field->Attach(active->FindChild("filter_edit"), active->FindChild("search_token_list"),
                        active->FindChild("search_note"), form->FindControl("old_search_frame_layout"),
                        active);
}

void CEMailSearchUIWrapper::SetFocus() {
    // Clear ends by closing the field, so the focus has to come after it.
    m_field->Clear();
    m_field->SetFocus(true);
}

} // namespace Varnu::PluginNS
