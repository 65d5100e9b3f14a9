#pragma once

#include "DllUIWrapper/controls/ImageView.h"
#include "DllUIWrapper/controls/TextView.h"
#include "DllUIWrapper/controls/table/LayoutCell.h"
#include "Postwerk/email/model/Forward.h"

namespace Varnu::UI {

// One attachment, with the mail that it came in, as a row of the attachment manager.
class CDownloadCenterView : public CLayoutCellT<CDownloadCenterView> {
public:
    static constexpr const char* kLayout = "email/cell/attachment_download_form_full_cell.xml";

    void OnAttach();
    void SetData(const boost::shared_ptr<PluginNS::CEMailAttachmentPartInfo>& part);

private:
    void __ShowMail(const boost::shared_ptr<PluginNS::CEMailInfo>& mail);

    CImageView m_icon;
    CTextView m_name, m_size, m_subject, m_from, m_time;
};

} // namespace Varnu::UI
