#pragma once

#include "Postwerk/email/ui/editor/attachment/EMailEditorAttachmentAction.h"
#include "platform/viewkit/Lists.h"

namespace Varnu::PluginNS {

// The files of a mail that is being written, as the tiles of a grid. UI thread.
class CEMailAttachmentSection : public ZQ::UI::IGridViewAdapter, public CBaseContextObject {
public:
    // First of all; the view outlives this.
    void SetUIView(IEMailEditorAttachmentAction* view) { m_view = view; }
    void SetOpenCloudAction(std::function<void()> action) { m_openCloud = std::move(action); }

    // Leaves out those that it has already, and says so. Answers whether the list has changed.
    bool AddFiles(const draft_attachment_list_t& files);
    const draft_attachment_list_t& GetFileList() const { return m_files; }
    void Delete(const std::string& cid);
    // By a click, for the next key. Empty: none.
    void Pick(const std::string& cid);
    bool IsPicked(const CDraftAttachmentInfo& file) const { return file.GetCID() == m_picked; }
    bool DeletePicked();
    void SetOnPicked(std::function<void()> picked) { m_onPicked = std::move(picked); }
    void Open(const CDraftAttachmentInfo& file);

    int GetCellCount() override { return int(m_files.size()); }
    ZQ::UI::item_id_t GetItemId(int index) override {
        return reinterpret_cast<std::uintptr_t>(m_files[index].get());
    }
    ZQ::UI::IUIObject* GetView(int index, ZQ::UI::IUIObject* reused) override;
    int GetViewType(int) override { return 0; }

private:
    draft_attachment_list_t m_files;
    IEMailEditorAttachmentAction* m_view = nullptr;
    std::function<void()> m_openCloud, m_onPicked;
    std::string m_picked;
};

} // namespace Varnu::PluginNS
