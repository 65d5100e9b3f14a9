/*
 * Fills the row of one cloud file with its name, its size, the time its link has left and the
 * state of its upload. SetData sets the whole row from a record, and between two such calls only
 * the bar moves, driven by the account's progress notices. The upload button hands the record to
 * the callback that came with the row.
 */
#include "CloudFile/form/NetDiskCellView.h"

#include "DllUIWrapper/controls/FileIcon.h"
#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "DllUIWrapper/helper/file/FileActionUtils.h"

#include <climits>

namespace Varnu::UI {

using LangUtils::GetMText;

std::wstring GetReadableSize(unsigned long long bytes) {
    // The helper takes an int, so bigger sizes are formatted here: 3221225472 bytes divided by
    // 1048576 give "3072.0 M".
    return CCodecConvertHelper::Utf8ToUnicode(bytes <= INT_MAX ? FileActionUtils::GetReadableSize(int(bytes))
                                                               : AnyFormatString("%1$.1f M", bytes / 0x1p20));
}

void CNetDiskCellView::OnAttach() {
    m_icon.Attach(FindControl("file_icon"));
    m_name.Attach(FindControl("file_name"));
    m_validity.Attach(FindControl("create_date"));
    m_size.Attach(FindControl("file_size"));
    m_progress.Attach(FindControl("progress_bar"));
    m_reupload.Attach(FindControl("btn_reupload"), [this] { __OnBtnReUpload(); });
    m_reuploadPanel.Attach(FindControl("panel_reupload"));
}

void CNetDiskCellView::_OnContextChanged() {
    // The context comes with the row's data, so OnAttach would be too early to subscribe.
    m_progressed = GetContext()->NotifyManager()->OnFileUploadProgress.Add(
        [this](int percent, const std::string& guid) { __OnUpoading(percent, guid); });
}

void CNetDiskCellView::SetData(const boost::shared_ptr<CNetdiskCellData>& row) {
    SetContext(row->context);
    m_record = row->record;
    m_uploadAgain = row->uploadAgain;
    __ShowName();
    __ShowValidity();
    m_size.SetText(GetReadableSize(m_record->m_len));

    // A reload of the list doesn't set the bar of a running upload back.
    const unsigned long long sent = m_record->IsFailed() ? 0 : m_record->m_alreadyUploadParts * kPartSize;
    // Whole parts are counted, so a short last part can carry `sent` past the length, and the
    // larger of the two as divisor keeps the result within 100. With parts of 4 and a length of
    // 10, two parts give 80 and three give 12 * 100 / 12 = 100. The test for 0 also spares an
    // empty file a division by zero.
    m_progress.SetPosition(sent == 0 ? 0 : int(sent * 100 / std::max(sent, m_record->m_len)));
    m_progress.SetVisible(!m_record->IsUploaded());
    m_reupload.SetVisible(m_record->IsFailed());
    m_reuploadPanel.SetVisible(m_record->IsFailed());
}

void CNetDiskCellView::__ShowName() {
    const std::string& name = m_record->m_fileName;
    m_name.SetText(name.empty() ? GetMText("No attachment name") : CCodecConvertHelper::Utf8ToUnicode(name));
    m_name.SetToolTip(m_name.GetText());
    ShowFileIcon(m_icon, name);
}

void CNetDiskCellView::__ShowValidity() {
    constexpr int kHour = 3600, kDay = 24 * kHour;
    const std::int64_t elapsed = TimeHelper::TickCount() - m_record->m_createDate;
    // Only full hours and days are taken off: after 90000 seconds these are 25 hours and 1 day. An
    // expired link stays at 0 hours, while `days` may turn negative, which then only matters for
    // the colour.
    const auto hours = std::max<std::int64_t>(kLinkSeconds / kHour - elapsed / kHour, 0);
    const auto days = kLinkSeconds / kDay - elapsed / kDay;
    m_validity.SetText(hours <= 24 ? AnyFormatString(GetMText(hours == 1 ? "%1% hour" : "%1% hours"), hours)
                                   : AnyFormatString(GetMText("%1% days"), days));
    for (CTextView* const text : {&m_name, &m_validity, &m_size})
        text->ChangeTextColor(days <= 7 ? "red" : "black");
}

void CNetDiskCellView::__OnUpoading(int percent, const std::string& guid) {
    // The notice is sent for any upload of the account, so the guid picks out this row's file.
    if (m_record && m_record->m_guid == guid)
        m_progress.SetPosition(percent);
}

void CNetDiskCellView::__OnBtnReUpload() {
    if (m_record)
        CallCopy(m_uploadAgain, record_list_t{m_record});
}

} // namespace Varnu::UI
