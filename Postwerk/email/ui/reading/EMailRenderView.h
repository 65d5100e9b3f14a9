#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/email/ui/menu/MailInSight.h"

#include <string>
#include <unordered_set>
#include <vector>

namespace ZQ::UI {
struct IUIObject;
}

namespace Varnu::PluginNS {

// The pane in which mail is read, with the toolbar above it. SetContext gives it another account. UI thread.
class IEMailRenderViewAction : public CBaseContextObject {
public:
    using CBaseContextObject::CBaseContextObject;

    // Once, before anything is shown. The content's host is a browser control. A view that follows folder
    // switches returns to its default page at each.
    virtual void Attach(ZQ::UI::IUIObject* toolbarHost, ZQ::UI::IUIObject* contentHost,
                        bool followFolderSwitch) = 0;
    virtual void Show(int folderId, int groupId) = 0;
    virtual void ShowSingleEmail(int emailId) = 0;
    // Starts at the first of the target mails.
    virtual void ShowEx(int folderId, int groupId, const std::vector<int>& targets) = 0;
    // The pane of a window of its own has no default page. Before Attach.
    virtual void SetPopForm(bool popup) = 0;
    // What the toolbar and the window's keys act on.
    virtual const CMailInSight& GetInSight() const = 0;
    // The conversation has been chosen and shows in a moment; commands mean it from now on. Group 0: they
    // mean nothing until the next one shows.
    virtual void Expect(int folderId, int groupId) = 0;
    // The person looks at the shown conversation from another folder now.
    virtual void SetFolder(int folderId) = 0;
    // Several conversations that are selected beside the view.
    virtual void SetSelected(const CMailInSight& several) = 0;
    // As the toolbar's button does.
    virtual void Delete(bool forGood) = 0;
    virtual void ShowUrl(const std::wstring& url) = 0;
    virtual void ShowDefaultPage() = 0;
    // The mails exchanged with these addresses.
    virtual void ShowAddrList(const std::unordered_set<int>& addressIds) = 0;
    // Whether a quick reply stands half-written in the page.
    virtual bool HasReply() const = 0;
    // Returns when the last words of a quick reply are kept, or the page doesn't answer. Handles events while
    // it waits.
    virtual void AwaitReply() = 0;
    // Shown for the first time, the pane gets its page ready, which takes the UI thread a moment.
    virtual void SetVisible(bool visible) = 0;
};

boost::shared_ptr<IEMailRenderViewAction>
CreateEMailRenderView(const boost::shared_ptr<CEMailContext>& context);

} // namespace Varnu::PluginNS
