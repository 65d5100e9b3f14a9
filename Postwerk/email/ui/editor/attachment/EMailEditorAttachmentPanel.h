#pragma once

#include "DllUIWrapper/controls/SimpleControls.h"
#include "Postwerk/email/ui/editor/attachment/EMailAttachmentSection.h"

namespace Varnu::PluginNS {

// The strip of files at the foot of the compose window; it shows while there are any. UI thread.
class CEMailEditorAttachmentPanel : public CBaseContextObject {
public:
    using paths_t = std::vector<std::wstring>;
    // The files of one add, by their size.
    struct checked_t {
        paths_t ordinary, large;
    };

    // Empty, after a message, when one of them is a folder, can't be read or is too large for any mail.
    static checked_t Check(const paths_t& paths);

    ~CEMailEditorAttachmentPanel() override { m_grid.SetAdapter(nullptr); }

    void Attach(ZQ::UI::IUIObject* host);
    void SetOpenCloudAction(std::function<void()> action) { m_section.SetOpenCloudAction(std::move(action)); }

    // Attaches copies, so that the mail carries the files as they are now.
    void AddFiles(const paths_t& paths);
    void SetFiles(const draft_attachment_list_t& files); // adds them
    const draft_attachment_list_t& GetFiles() const { return m_section.GetFileList(); }

private:
    void _OnContextChanged() override { m_section.SetContext(GetContext()); }
    void __Refresh();
    void __FitHeight();

    UI::CPanelView m_panel;
    UI::CPagerViewWrapper m_grid;
    CEMailAttachmentSection m_section;
};

} // namespace Varnu::PluginNS
