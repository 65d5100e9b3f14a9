/*
 * Gives the folder table its rows and draws them. The section keeps a list of folders and turns a
 * row number into a folder, an id or a cell, and the cells are recycled and bound anew by SetData.
 * A cell listens to its account's folder changes, so a new name or unread count needs no
 * rebuilding of the table.
 */
#include "Postwerk/email/ui/folder/EMailFolderTableSection.h"

#include "DllUIWrapper/controls/table/LayoutCell.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/folder/EMailFolder.h"
#include "Postwerk/email/ui/folder/CountView.h"
#include "Postwerk/email/ui/list/RowText.h"
#include "Postwerk/notify/EMailUINotifyManager.h"


namespace Varnu::UI {
namespace {

using PluginNS::CEMailFolder;

class CFolderCellUIView : public CLayoutCellT<CFolderCellUIView>, public CBaseContextObject {
public:
    static constexpr const char* kLayout = "email/cell/email_folder_cell.xml";

    void OnAttach() {
        m_title.Attach(FindControl("title"));
        m_unread.Attach(FindControl("folder_badge"));
    }

    void SetData(const boost::shared_ptr<CEMailFolder>& folder) {
        // Set first, as the subscription that SetContext brings about reads m_folder.
        m_folder = folder;
        SetContext(folder->GetContext());
        __UpdateUI();
    }

private:
    void _OnContextChanged() override {
        m_foldersChanged =
            GetContext()->UINotifyManager()->onEMailFolderDbChanged.Add([this](const auto& change) {
                // Reads m_folder as it is when the change comes, so a reused cell follows its
                // present folder with the same subscription.
                if (change->updateSet.contains(m_folder->GetRecordId()))
                    __UpdateUI();
            });
    }

    void __UpdateUI() {
        m_title.SetText(PluginNS::RowText::OneLine(m_folder->GetFolderName()));
        m_unread.SetCount(m_folder->GetUnseenCount());
    }

    CTextView m_title;
    CCountView m_unread;
    boost::shared_ptr<CEMailFolder> m_folder;
    CTypedNotifyWrapper m_foldersChanged;
};

} // namespace

void EMailFolderTableSection::SetFolders(PluginNS::email_folder_list_t folders) {
    m_folders = std::move(folders);
}

boost::shared_ptr<CEMailFolder> EMailFolderTableSection::GetItemInfo(index_path_t path) const {
    // The section isn't looked at, as there is just one. With three folders, rows 0 to 2 give a
    // folder, while -1 and 3 give null.
    return path.row >= 0 && path.row < int(m_folders.size()) ? m_folders[path.row] : nullptr;
}

ZQ::UI::item_id_t EMailFolderTableSection::GetItemId(index_path_t path) {
    const auto folder = GetItemInfo(path);
    // 0 is the id of what is no row.
    return folder ? folder->GetRecordId() : 0;
}

ZQ::UI::IUIObject* EMailFolderTableSection::GetView(index_path_t path, ZQ::UI::IUIObject* reused) {
    const auto folder = GetItemInfo(path);
    if (!folder)
        return nullptr;
    CFolderCellUIView* const cell = CFolderCellUIView::HandleView(reused);
    cell->SetData(folder);
    return cell->GetControl();
}

int EMailFolderTableSection::GetItemHeight(index_path_t) {
    return CFolderCellUIView::GetHeight();
}

} // namespace Varnu::UI
