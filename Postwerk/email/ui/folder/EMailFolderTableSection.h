#pragma once

#include "Postwerk/email/model/Forward.h"
#include "platform/viewkit/Table.h"

namespace Varnu::UI {

// The rows of the folder list, ordered by name. Each follows its folder's name and unread count by itself. UI
// thread.
class EMailFolderTableSection : public ZQ::UI::ITableViewAdapter {
public:
    using index_path_t = ZQ::UI::index_path_t;

    void SetFolders(PluginNS::email_folder_list_t folders);
    // Null for what is no row.
    boost::shared_ptr<PluginNS::CEMailFolder> GetItemInfo(index_path_t path) const;

    int GetSectionCount() override { return 1; }
    int GetRowCount(int) override { return int(m_folders.size()); }
    ZQ::UI::item_id_t GetItemId(index_path_t path) override;
    ZQ::UI::IUIObject* GetView(index_path_t path, ZQ::UI::IUIObject* reused) override;
    int GetItemHeight(index_path_t) override;
    int GetViewType(index_path_t path) override { return path.row >= 0; }
    int GetSectionItemHeight(int) override { return 0; }

private:
    PluginNS::email_folder_list_t m_folders;
};

} // namespace Varnu::UI
