/*
 * Declares the table row for a cloud file and the data that the table passes to it. The table owns
 * the data objects and refills them at each reload, and the row takes over what it needs in
 * SetData.
 */
#pragma once

#include "CloudFile/context/EMailContext.h"
#include "CloudFile/manager/CloudFileInfoBean.h"
#include "DllUIWrapper/controls/ImageView.h"
#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/controls/TextView.h"
#include "DllUIWrapper/controls/table/LayoutCell.h"
#include "DllUIWrapper/helper/BaseContextObject.h"

namespace Varnu::UI {

struct CNetdiskCellData {
    context_ptr context;
    record_ptr record;
    records_callback_t uploadAgain;
};

// As FileActionUtils writes sizes, also beyond its 2 GiB.
std::wstring GetReadableSize(unsigned long long bytes);

// The row of one cloud file.
class CNetDiskCellView : public CLayoutCellT<CNetDiskCellView>, public CBaseContextObject {
public:
    static constexpr const char* kLayout = "cloudfile/cell/netdisk_form_cell.xml";

    void OnAttach();
    void SetData(const boost::shared_ptr<CNetdiskCellData>& row);

private:
    void _OnContextChanged() override;
    void __ShowName();
    void __ShowValidity();
    void __OnUpoading(int percent, const std::string& guid);
    void __OnBtnReUpload();

    CTextView m_validity, m_name, m_size;
    CImageView m_icon;
    CProgressBar m_progress;
    CButton m_reupload;
    CPanelView m_reuploadPanel;
    // Null until the first SetData, so handlers test it.
    record_ptr m_record;
    records_callback_t m_uploadAgain;
    // Its handler captures the raw `this`, so the subscription must not outlive the view.
    CTypedNotifyWrapper m_progressed;
};

} // namespace Varnu::UI
