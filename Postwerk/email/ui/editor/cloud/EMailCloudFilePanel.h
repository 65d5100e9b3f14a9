#pragma once

#include "CloudFile/ICloudFile.h"
#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/helper/BaseContextObject.h"
#include "Postwerk/email/send/draft/DraftAttachmentInfo.h"

#include <boost/enable_shared_from_this.hpp>

namespace Varnu::UI {
class CXmlForm;
}

namespace Varnu::PluginNS {

class CCloudFileItemWrapper;

class IEMailEditorCloudAction {
public:
    virtual void OnAddCloudFileList(const draft_attachment_list_t& files) = 0;
    virtual const draft_attachment_list_t& GetFileList() const = 0;

protected:
    ~IEMailEditorCloudAction() = default;
};

// Brings files from the cloud into a compose window, which owns it by a shared pointer. UI thread.
class CEMailCloudFilePanel : public CBaseContextObject,
                             public boost::enable_shared_from_this<CEMailCloudFilePanel> {
public:
    using CBaseContextObject::CBaseContextObject;

    static bool IsAvailable();
    // The list of the cloud files among them, for the editor.
    static std::string ToJsJson(const draft_attachment_list_t& attachments);

    // Shows and serves the form's button "tb_cloudfile".
    void Init(UI::CXmlForm* form, IEMailEditorCloudAction* action, const std::string& draftId);
    void BtnCloudFile(); // as a click on it
    // The window has the files at once, and their links when they are in the cloud.
    void DoUpload(const std::vector<std::wstring>& paths);

private:
    boost::shared_ptr<CDraftAttachmentInfo> __MakeFile(const std::string& id, const std::string& name,
                                                       const std::string& record) const;
    void __DoInsertCloudFiles(const std::vector<CCloudFileItemWrapper>& items);
    void __OnUploaded(std::vector<CCloudFileItemWrapper> items);

    UI::CButton m_button;
    IEMailEditorCloudAction* m_action = nullptr;
    std::string m_draftId;
    UI::CXmlForm* m_form = nullptr;
};

} // namespace Varnu::PluginNS
