/*
 * Declares an outbox row that can show one draft after another, as SetData replaces its whole
 * content.
 */
#pragma once

#include "DllUIWrapper/controls/ImageView.h"
#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/controls/TextView.h"
#include "DllUIWrapper/controls/table/LayoutCell.h"

#include <boost/shared_ptr.hpp>

namespace Varnu::PluginNS {

class CEMailDraftItemInfo;

// The row of one draft, with how far its sending has come.
class CEMailDraftCellView : public UI::CLayoutCellT<CEMailDraftCellView> {
public:
    // The layout has to contain the controls that OnAttach looks up by name.
    static constexpr const char* kLayout = "email/cell/email_draft_cell.xml";

    void OnAttach();
    void SetData(const boost::shared_ptr<CEMailDraftItemInfo>& draft, const Callback& onDelete);

private:
    // Runs after new data and after each change of size.
    void __SetTime();

    UI::CTextView m_subject, m_recipients, m_summary, m_time;
    UI::CImageView m_state;
    UI::CButton m_delete;
    // Kept because a resize brings no draft with it; 0 until SetData has run.
    int m_createDate = 0;
};

} // namespace Varnu::PluginNS
