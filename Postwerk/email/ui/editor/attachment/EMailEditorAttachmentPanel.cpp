/*
 * Checks files by their paths, attaches them to the mail, and fits the strip to their number.
 * Check() sorts paths by size or refuses them all. AddFiles() makes attachments of paths and
 * passes them to SetFiles(), which shows and refreshes the strip if the section has taken any
 * change. The section owns the list and reports back through NotifySelectChanged(). Attach() has
 * to come before the tiles are used, and SetDraftGuid() before AddFiles(), as each new file takes
 * the guid along.
 */
#include "Postwerk/email/ui/editor/attachment/EMailEditorAttachmentPanel.h"

#include "DllUIWrapper/controls/FileDropTarget.h"
#include "DllUIWrapper/dlg/MessageBoxDialog.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/cipher/UUIDHelper.h"
#include "DllUIWrapper/helper/file/FileActionUtils.h"
#include "DllUIWrapper/platform/KeptFiles.h"
#include "Postwerk/email/send/draft/AttachedCopies.h"
#include "Postwerk/email/send/loop/SendReports.h"
#include "Postwerk/email/store/bean/EMailDraftBeans.h"

#include <boost/algorithm/string/join.hpp>

#include <filesystem>
#include <unistd.h>

namespace Varnu::PluginNS {
namespace {

namespace fs = std::filesystem;
using UI::IMessageBoxAction;

// 20 MiB and 2 GiB. The second needs the "u", as 2^31 doesn't fit into a signed int of 32 bits. It
// is above kLargestMail, so a file that passes Check() can still be left out by AddFiles().
constexpr std::uintmax_t kLargestOrdinary = 20 << 20, kLargest = 2u << 30;
constexpr std::uintmax_t kCopiedAtOnce = 1 << 20;      // of the files of one add, together
constexpr std::uintmax_t kLargestMail = 1'000'000'000; // what all files of a mail may have together

std::wstring Quoted(const std::wstring& path) {
    return L'"' + path + L'"';
}

// On an error file_size() gives the greatest number there is, which would wrap a sum around. Such
// a file counts as 0 instead.
std::uintmax_t SizeOf(const std::wstring& path) {
    std::error_code error;
    const auto size = fs::file_size(CCodecConvertHelper::UnicodeToUtf8(path), error);
    return error ? 0 : size;
}

// Those that would make the mail larger than any can be, quoted.
std::vector<std::wstring> TakeTooLarge(std::vector<std::wstring>& paths,
                                       const draft_attachment_list_t& known) {
    std::uintmax_t total = 0;
    for (const auto& file : known)
        if (file->GetFileType() == draft_file_local)
            total += SizeOf(CCodecConvertHelper::Utf8ToUnicode(file->GetFullPath()));
    std::vector<std::wstring> tooLarge;
    // A refused file takes no room, so a smaller one after it may still fit. With 900 MB attached
    // and files of 200, 50 and 60 MB, the first is refused, the second makes 950 MB, and the third
    // is refused at 1010 MB.
    std::erase_if(paths, [&](const std::wstring& path) {
        const auto size = SizeOf(path);
        const bool fits = total + size <= kLargestMail;
        total += fits ? size : 0;
        if (!fits)
            tooLarge.push_back(Quoted(path));
        return !fits;
    });
    return tooLarge;
}

// Or nothing.
std::wstring ReadablePath(const std::wstring& path) {
    // The empty path is what AddFiles() takes for a failure, just as with a copy that wasn't made.
    return access(CCodecConvertHelper::UnicodeToUtf8(path).c_str(), R_OK) == 0 ? path : L"";
}

// What speaks against attaching it, or nothing.
std::wstring FindFault(const std::wstring& path, std::uintmax_t& size) {
    const fs::path file = CCodecConvertHelper::UnicodeToUtf8(path);
    std::error_code error;
    if (fs::is_directory(file, error))
        return LangUtils::GetMText("Only file object is supported to drop into the editor") +
               (L"\n" + Quoted(path));
    size = fs::file_size(file, error);
    if (error)
        return TextWith("File open failed.\n%1%", Quoted(path));
    return size > kLargest ? TextWith("File %1% cannot be added because size exceeds 2G!", Quoted(path))
                           : L"";
}

} // namespace

CEMailEditorAttachmentPanel::checked_t CEMailEditorAttachmentPanel::Check(const paths_t& paths) {
    checked_t checked;
    for (const std::wstring& path : paths) {
        std::uintmax_t size = 0;
        if (std::wstring fault = FindFault(path, size); !fault.empty()) {
            if (paths.size() > 1)
                fault += L"\n" + std::wstring(LangUtils::GetMText("The others were not attached either."));
            IMessageBoxAction::ShowMessage(fault);
            // Not "checked", which may hold the paths before this one already.
            return {};
        }
        (size > kLargestOrdinary ? checked.large : checked.ordinary)
            .push_back(FileActionUtils::FollowLink(path));
    }
    return checked;
}

void CEMailEditorAttachmentPanel::Attach(ZQ::UI::IUIObject* host) {
    m_panel.Attach(host);
    m_grid.Attach(m_panel.FindControl("attachment_panel"));
    // The section is declared after the grid and so destroyed before it. That is why the
    // destructor takes the adapter away first.
    m_grid.SetAdapter(&m_section);
    m_grid.SetOnSizeChanged([this] { __FitHeight(); });
    m_section.SetUIView(this);
}

void CEMailEditorAttachmentPanel::SetPanelViewVisable(ZQ::UI::visibility_type_t visible) {
    // Asked before the change, as a panel that is hidden may have lost the focus already.
    const bool hasKeyboard = m_panel.GetControl() && m_panel.GetControl()->HasFocus();
    m_panel.SetVisible(visible);
    if (hasKeyboard && visible != 1)
        CallCopy(m_keyboardLeft);
}

void CEMailEditorAttachmentPanel::SetOnAttachmentDropped(const std::function<void(const paths_t&)>& dropped) {
    // The callback isn't kept anywhere else, so without a grid the call has no effect: Attach()
    // comes first.
    if (ZQ::UI::IUIObject* const grid = m_grid.GetControl())
        grid->SetDropTarget(new UI::CFileDropTarget(dropped));
}

void CEMailEditorAttachmentPanel::AddFiles(const paths_t& paths) {
    draft_attachment_list_t files;
    paths_t failed, fitting = paths;
    const paths_t tooLarge = TakeTooLarge(fitting, GetFiles());
    std::uintmax_t size = 0;
    for (const std::wstring& path : fitting) {
        // The sum never shrinks, so from the file that passes 1 MiB on, all later ones take long
        // too. Of 600, 300 and 200 KiB the first two are copied here, and the third, at 1100 KiB,
        // keeps its own path for now.
        size += SizeOf(path);
        const bool takesLong = size > kCopiedAtOnce;
        EMailNS::DraftAttachmentBean file;
        file.fullPath =
            CCodecConvertHelper::UnicodeToUtf8(takesLong ? ReadablePath(path) : CKeptFiles::Copy(path));
        // From the given path, as fullPath may be that of a copy.
        file.filename = CCodecConvertHelper::UnicodeToUtf8(FileActionUtils::GetFileName(path));
        file.cid = UUIDHelper::RandomOne();
        file.guid = m_draftGuid;
        file.bAttachment = 1;
        if (file.fullPath.empty())
            failed.push_back(Quoted(path));
        else
            files.push_back(CDraftAttachmentInfo::CreateNew(file));
        // Only a file with a path was just added, so only then is files.back() this one.
        if (takesLong && !file.fullPath.empty())
            CAttachedCopies::Make(files.back(), m_draftGuid);
    }
    // The files that can be attached are in the list before any message about the others appears.
    SetFiles(files);
    if (!tooLarge.empty())
        IMessageBoxAction::ShowMessage(
            TextWith("A mail carries at most 1 GB of files. These are not attached:\n%1%",
                     boost::join(tooLarge, L"\n")));
    if (!failed.empty())
        IMessageBoxAction::ShowMessage(TextWith("File open failed.\n%1%", boost::join(failed, L"\n")));
}

void CEMailEditorAttachmentPanel::SetFiles(const draft_attachment_list_t& files) {
    if (!m_section.AddFiles(files))
        return;
    SetPanelViewVisable(1);
    RefreshUIList();
}

void CEMailEditorAttachmentPanel::RefreshUIList() {
    m_grid.NotifyDataSetChanged();
    __FitHeight();
}

// Beyond three rows of tiles it scrolls.
void CEMailEditorAttachmentPanel::__FitHeight() {
    constexpr int kTileWidth = 196, kTileHeight = 48, kMostRows = 3; // with the margins of their layout
    ZQ::UI::IUIObject* const grid = m_grid.GetControl();
    if (!grid)
        return;
    // At least one column, or a grid narrower than a tile would lead to a division by zero below.
    const int columns = std::max(grid->GetRect().width / kTileWidth, 1);
    auto layout = grid->GetLayout();
    // Rounded up to whole rows: at a width of 600 there are 3 columns, so 7 files give 3 rows and
    // a height of 144. 10 files would need 4 rows and stay at 144; no files still give one row.
    layout.height = kTileHeight * std::clamp((int(GetFiles().size()) + columns - 1) / columns, 1, kMostRows);
    grid->SetLayout(layout);
}

} // namespace Varnu::PluginNS
