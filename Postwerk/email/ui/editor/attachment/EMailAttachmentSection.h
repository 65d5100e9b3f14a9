#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/email/send/draft/DraftAttachmentInfo.h"
#include "platform/viewkit/Lists.h"

#include <functional>

namespace Varnu::PluginNS {

// The files of a mail that is being written, as the tiles of a grid. UI thread.
class CEMailAttachmentSection : public ZQ::UI::IGridViewAdapter, public CBaseContextObject {
public:
    void SetOnDeleted(std::function<void()> callback) { m_onDeleted = std::move(callback); }
    void SetOpenCloudAction(std::function<void()> action) { m_openCloud = std::move(action); }

    // Answers the names of those that it has already, and leaves out.
    std::vector<std::string> AddFiles(const draft_attachment_list_t& files);
    const draft_attachment_list_t& GetFileList() const { return m_files; }
    void Delete(const std::string& cid);
    void Open(const CDraftAttachmentInfo& file);

    int GetCellCount() override { return int(m_files.size()); }
    ZQ::UI::item_id_t GetItemId(int index) override {
        return reinterpret_cast<std::uintptr_t>(m_files[index].get());
    }
    ZQ::UI::IUIObject* GetView(int index, ZQ::UI::IUIObject* reused) override;
    int GetViewType(int) override { return 0; }

private:
    draft_attachment_list_t m_files;
    std::function<void()> m_onDeleted, m_openCloud;
};

} // namespace Varnu::PluginNS
