#pragma once

#include "Postwerk/email/ui/search/TokenEditView.h"

namespace Varnu::UI {
class CXmlForm;
}

namespace Varnu::PluginNS {

// The search field in its place in the main window. UI thread.
class CEMailSearchUIWrapper : public CBaseContextObject {
public:
    void Attach(UI::CXmlForm* form);
    void Clear() { m_field->Clear(); }
    void SetNote(const std::wstring& text) { m_field->SetNote(text); }
    // Begins an empty search.
    void SetFocus();

private:
    void _OnContextChanged() override { m_field->SetContext(GetContext()); }

    const boost::shared_ptr<UI::ITokenEditViewAction> m_field = UI::ITokenEditViewAction::CreateNew();
};

} // namespace Varnu::PluginNS
