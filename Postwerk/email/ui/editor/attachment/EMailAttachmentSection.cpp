/*
 * Keeps the files of a mail and gives the grid a tile for each. The grid asks GetView() for a
 * tile, which is bound to the file at that index, and clicks on the tile come back to the section,
 * mostly with the file's cid. Delete() and Pick() tell the view themselves when something has
 * changed, and its refresh binds the tiles anew. AddFiles() only answers whether the list has
 * changed, so its caller has to refresh.
 */
#include "Postwerk/email/ui/editor/attachment/EMailAttachmentSection.h"

#include "DllUIWrapper/controls/FileIcon.h"
#include "DllUIWrapper/controls/ImageView.h"
#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/controls/TextView.h"
#include "DllUIWrapper/controls/menu/MenuCallback.h"
#include "DllUIWrapper/controls/menu/PopupMenuWrapper.h"
#include "DllUIWrapper/controls/table/LayoutCell.h"
#include "DllUIWrapper/dlg/MessageBoxDialog.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/file/FileActionUtils.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/send/loop/SendReports.h"
#include "Postwerk/email/sync/download/AttachmentFiles.h"
#include "Postwerk/email/sync/download/EMailAttachmentMonitor.h"

namespace Varnu::PluginNS {
namespace {

// A tile may be bound to one file after another. The handlers set in OnAttach() read m_file when
// they run, so they act on the file that is shown then. The shared pointer also keeps a file alive
// while Delete() takes it off the list.
class CEMailAttachmentCellView : public UI::CLayoutCellT<CEMailAttachmentCellView> {
public:
    static constexpr char kLayout[] = "email/email_attach_cell.xml";

    explicit CEMailAttachmentCellView(CEMailAttachmentSection* section) : m_section(*section) {}

    void OnAttach() {
        m_icon.Attach(FindControl("system_icon"));
        m_cloudMark.Attach(FindControl("isCloudFile"));
        m_name.Attach(FindControl("filename"));
        m_name.SetOnGotHoverCallback([this] { m_name.EnabledMultiLine(true); });
        m_name.SetOnLoseHoverCallback([this] { m_name.EnabledMultiLine(false); });
        m_close.Attach(FindControl("close"), [this] { m_section.Delete(m_file->GetCID()); });
        SetOnGotHoverCallback([this] { m_close.SetVisible(1); });
        SetOnLoseHoverCallback([this] { m_close.SetVisible(2); });
        SetOnClick([this] { m_section.Pick(m_file->GetCID()); });
        SetOnDbClick([this] { m_section.Open(*m_file); });
        SetRClick([this] { __ShowMenu(); });
    }

    void Bind(const boost::shared_ptr<CDraftAttachmentInfo>& file) {
        m_file = file;
        const std::wstring name = CCodecConvertHelper::Utf8ToUnicode(file->GetName());
        m_name.SetText(name);
        SetToolTip(name);
        UI::ShowFileIcon(m_icon, file->GetName());
        m_cloudMark.SetVisible(file->GetFileType() == draft_file_cloud);
        // The mark of the picked file is set only here, so a change of the pick shows once the
        // tiles are bound again.
        GetControl()->SetState(m_section.IsPicked(*file));
    }

private:
    void __ShowMenu() {
        enum { Open, Delete };
        UI::CPopupMenuWrapper menu;
        menu.Create();
        menu.AddItem(LangUtils::GetMText("Open Attachment"), Open);
        menu.AddItem(LangUtils::GetMText("Delete Attachment"), Delete);
        // The callback holds its own pointer to the file: should the tile be bound to another one
        // while the menu is open, the choice still goes to the file that was clicked.
        menu.SetCallback(
            new UI::CMenuFunction(_Guard(boost::function<void(int)>([this, file = m_file](int id) {
                id == Open ? m_section.Open(*file) : m_section.Delete(file->GetCID());
            }))));
        menu.PopupAtClick();
    }

    CEMailAttachmentSection& m_section;
    boost::shared_ptr<CDraftAttachmentInfo> m_file;
    UI::CImageView m_icon, m_cloudMark;
    UI::CTextView m_name;
    UI::CButton m_close;
};

} // namespace

bool CEMailAttachmentSection::AddFiles(const draft_attachment_list_t& files) {
    bool changed = false;
    std::string doubled;
    for (const auto& file : files) {
        // Its link has come, or the person attaches the file itself.
        const bool isLink = file->GetFileType() == draft_file_cloud && !file->IsAwaited();
        const bool isItself = file->GetFileType() == draft_file_local;
        // An awaited file gives way to a link of the same name, or to a local file of the same
        // path.
        const auto isInstead = [&](const auto& known) {
            return known->IsAwaited() && ((isLink && known->GetName() == file->GetName()) ||
                                          (isItself && known->GetFullPath() == file->GetFullPath()));
        };
        // This has to come before the search for doubles, or the awaited entry itself could count
        // as one. The new file goes to the end of the list, not to the place of the old one.
        if (const auto awaited = std::ranges::find_if(m_files, isInstead); awaited != m_files.end()) {
            m_files.erase(awaited);
            changed = true;
        }
        // m_files grows within the loop, so two equal files of the same call are found as well.
        if (std::ranges::any_of(m_files, [&](const auto& known) { return known->IsEqual(*file); })) {
            doubled += file->GetName() + " ";
        } else {
            m_files.push_back(file);
            changed = true;
        }
    }
    if (!doubled.empty())
        UI::IMessageBoxAction::ShowMessage(
            TextWith(R"(File:"%1%" has already exist.)", CCodecConvertHelper::Utf8ToUnicode(doubled)));
    return changed;
}

// Any pick is dropped, not just that of the deleted file, so the next key can't delete another
// one. A cid that isn't in the list leaves the files as they are.
void CEMailAttachmentSection::Delete(const std::string& cid) {
    m_picked.clear();
    const auto found = std::ranges::find(m_files, cid, &CDraftAttachmentInfo::GetCID);
    if (found == m_files.end())
        return;
    m_files.erase(found);
    if (m_files.empty())
        m_view->SetPanelViewVisable(0);
    m_view->NotifySelectChanged();
}

void CEMailAttachmentSection::Pick(const std::string& cid) {
    // A second click on the same file refreshes nothing, but m_onPicked is called again. An empty
    // cid refreshes if there was a pick, and calls nobody.
    if (std::exchange(m_picked, cid) != cid)
        m_view->NotifySelectChanged();
    if (!cid.empty())
        CallCopy(m_onPicked);
}

bool CEMailAttachmentSection::DeletePicked() {
    if (m_picked.empty())
        return false;
    // The copy is needed: Delete() takes a reference and clears m_picked first, so it would look
    // for an empty cid.
    Delete(std::string(m_picked));
    return true;
}

// Without a context there is no monitor, and a stored part isn't opened; the other two kinds don't
// need it. For a cloud file the action gets no argument, so it can't tell which file was meant.
void CEMailAttachmentSection::Open(const CDraftAttachmentInfo& file) {
    const auto services = GetContext() ? GetContext()->AppRes() : nullptr;
    const auto monitor = services ? services->EMailAttachmentMonitor() : nullptr;
    if (file.GetFileType() == draft_file_local)
        AttachmentFiles::Open(CCodecConvertHelper::Utf8ToUnicode(file.GetFullPath()));
    else if (file.GetFileType() == draft_file_stored_part && monitor)
        monitor->OpenByLocalPath(file.GetCID(), CCodecConvertHelper::Utf8ToUnicode(file.GetName()));
    else if (file.GetFileType() == draft_file_cloud)
        CallCopy(m_openCloud);
}

ZQ::UI::IUIObject* CEMailAttachmentSection::GetView(int index, ZQ::UI::IUIObject* reused) {
    if (index >= GetCellCount())
        return nullptr;
    auto* const tile = CEMailAttachmentCellView::HandleView(reused, this);
    tile->Bind(m_files[index]);
    return tile->GetControl();
}

} // namespace Varnu::PluginNS
