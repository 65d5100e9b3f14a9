#pragma once

#include "DllUIWrapper/controls/SimpleControls.h"
#include "Postwerk/email/ui/editor/attachment/EMailAttachmentSection.h"

namespace Varnu::PluginNS {

class CEMailEditorAttachmentPanel final : public IEMailEditorAttachmentAction {
public:
    // The files of one add, by their size.
    struct checked_t {
        paths_t ordinary, large;
    };

    // Empty, after a message, when one of them is a folder, can't be read or is too large for any mail.
    static checked_t Check(const paths_t& paths);

    ~CEMailEditorAttachmentPanel() override { m_grid.SetAdapter(nullptr); }

    void Attach(ZQ::UI::IUIObject* host) override;
    void SetDraftGuid(const std::string& guid) override { m_draftGuid = guid; }
    void NotifySelectChanged() override { RefreshUIList(); }
    void AddFiles(const paths_t& paths) override;
    void SetFiles(const draft_attachment_list_t& files) override;
    void SetPanelViewVisable(ZQ::UI::visibility_type_t visible) override;
    void SetOnAttachmentDropped(const std::function<void(const paths_t&)>& dropped) override;
    void SetOpenCloudAction(const std::function<void()>& action) override {
        m_section.SetOpenCloudAction(action);
    }
    bool IsPanelViewVisable() const override { return m_panel.GetVisible() == 1; }
    void SetOnVisibilityChanged(const std::function<void()>& changed) override {
        m_panel.SetOnVisibleChanged(changed);
    }
    // The panel has gone with the keyboard in it.
    void SetOnKeyboardLeft(const std::function<void()>& left) { m_keyboardLeft = left; }
    // A click on a file. The next key may delete it.
    void SetOnPicked(const std::function<void()>& picked) { m_section.SetOnPicked(picked); }
    void Unpick() { m_section.Pick({}); }
    bool DeletePicked() { return m_section.DeletePicked(); }
    const draft_attachment_list_t& GetFiles() const override { return m_section.GetFileList(); }
    void RefreshUIList();

private:
    void _OnContextChanged() override { m_section.SetContext(GetContext()); }
    void __FitHeight();

    UI::CPanelView m_panel;
    UI::CPagerViewWrapper m_grid;
    CEMailAttachmentSection m_section;
    std::string m_draftGuid;
    std::function<void()> m_keyboardLeft;
};

} // namespace Varnu::PluginNS
