#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/email/send/draft/DraftAttachmentInfo.h"
#include "platform/viewkit/Object.h"

#include <functional>

namespace Varnu::PluginNS {

// The strip of files at the foot of the compose window, as the window and the tiles see it. It shows while
// there are any. UI thread.
class IEMailEditorAttachmentAction : public CBaseContextObject {
public:
    using paths_t = std::vector<std::wstring>;

    virtual void Attach(ZQ::UI::IUIObject* host) = 0;
    virtual void SetDraftGuid(const std::string& guid) = 0;
    // The list of files has changed.
    virtual void NotifySelectChanged() = 0;
    // Attaches copies, so that the mail carries the files as they are now.
    virtual void AddFiles(const paths_t& paths) = 0;
    virtual void SetFiles(const draft_attachment_list_t& files) = 0; // adds them
    virtual void SetPanelViewVisable(ZQ::UI::visibility_type_t visible) = 0;
    virtual void SetOnAttachmentDropped(const std::function<void(const paths_t&)>& dropped) = 0;
    virtual void SetOpenCloudAction(const std::function<void()>& action) = 0;
    virtual bool IsPanelViewVisable() const = 0;
    virtual void SetOnVisibilityChanged(const std::function<void()>& changed) = 0;
    virtual const draft_attachment_list_t& GetFiles() const = 0;
};

} // namespace Varnu::PluginNS
