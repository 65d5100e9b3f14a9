/*
 * Brings cloud files into a draft in two ways: picked in the plug-in's window, or uploaded from
 * local paths. An upload first puts entries without a link into the draft, and the plug-in hands
 * over the links later. By then the window may be closed, so the callback keeps just the draft's
 * id and looks it up in g_panels. It gives the links to the panel that shows the draft now, or
 * else writes them into the stored draft. Init has to come before the other calls on a panel, as
 * it sets the form, the action and the id.
 */
#include "Postwerk/email/ui/editor/cloud/EMailCloudFilePanel.h"

#include "DllUIWrapper/form/XmlForm.h"
#include "DllUIWrapper/helper/BindWeak.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/DllUtils.h"
#include "DllUIWrapper/helper/cipher/UUIDHelper.h"
#include "DllUIWrapper/helper/file/FileActionUtils.h"
#include "Postwerk/context/ContextManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/protocol/EMailCloudFormat.h"
#include "Postwerk/email/send/draft/EMailDraftManager.h"
#include "Postwerk/email/store/bean/EMailDraftBeans.h"
#include "Postwerk/email/ui/editor/cloud/CloudFilePluginProxy.h"

#include <boost/algorithm/string/join.hpp>

namespace Varnu::PluginNS {

// A file that the plug-in has handed over.
class CCloudFileItemWrapper {
public:
    explicit CCloudFileItemWrapper(CMiniComPointerT<INetDiskItemInfo> item) : m_item(std::move(item)) {}

    std::string GetGuid() const { return m_item->GetGuid(); }
    std::string GetName() const { return m_item->GetName(); }
    // The same five fields in the same order as the record in DoUpload, which leaves the last
    // three empty. FindAwaited compares this text as a whole, so one item has to give the same
    // text each time.
    std::string ToJson() const {
        std::string record;
        IEMailCloudFormat::Save({GetGuid(), GetName(), std::to_string(m_item->GetSize()), m_item->GetUrl(),
                                 std::to_string(m_item->GetExpiry())},
                                record);
        return record;
    }

private:
    CMiniComPointerT<INetDiskItemInfo> m_item;
};

namespace {

using items_t = std::vector<CCloudFileItemWrapper>;

class CCloudCallbackWrapper : public CFunctionObjectT<CCloudCallbackWrapper, ICloudFilePluginDelegate,
                                                      std::function<void(const items_t&)>> {
public:
    using CFunctionObjectT::CFunctionObjectT;

    // A null list and items that can't be read are passed over, so the function may get fewer
    // files than the list counts, or none. It is called in any case, and its users must cope with
    // an empty list.
    void OnGetCloudFiles(bool, IDllList* list) override {
        items_t items;
        for (int i = 0; list && i < list->GetCount(); ++i)
            if (CMiniComPointerT<INetDiskItemInfo> item; list->GetItem(i, item.ReceiveVoid()) && item)
                items.emplace_back(item);
        _Call(items);
    }
};

// The one that waits for this link, which may have come before: a file that is attached again after its
// upload has failed is handed over twice. Another file may have the same name, and a link of its own.
boost::shared_ptr<CDraftAttachmentInfo> FindAwaited(const draft_attachment_list_t& files,
                                                    const CCloudFileItemWrapper& item) {
    // Two awaited files may both be called a.pdf. The first link goes to the first of them. When
    // that link is handed over again, its record is found here and null is returned, so the second
    // a.pdf goes on waiting for its own.
    if (std::ranges::find(files, item.ToJson(), &CDraftAttachmentInfo::GetContent) != files.end())
        return nullptr;
    const auto awaited = std::ranges::find_if(
        files, [&](const auto& file) { return file->IsAwaited() && file->GetName() == item.GetName(); });
    return awaited == files.end() ? nullptr : *awaited;
}

// For a draft whose window has closed meanwhile. It may have gone to another account before that.
void LinkInStored(const std::string& draftId, const items_t& items) {
    for (const auto& context : G::ContextManager()->GetList())
        if (const auto drafts = EMailNS::CEMailDraftManager::Of(context))
            drafts->Change(draftId, [&](CEMailDraftItemInfo& draft) {
                // The search is made anew for each item and so sees the links that were set just
                // before.
                for (const CCloudFileItemWrapper& item : items)
                    if (const auto awaited = FindAwaited(draft.GetAttachmentList(), item))
                        awaited->SetContent(item.ToJson());
            });
}

// Of the window that shows the draft, by its id.
std::map<std::string, boost::weak_ptr<CEMailCloudFilePanel>> g_panels;

} // namespace

// The editor form asks this too, before it offers to upload large files instead of attaching them.
bool CEMailCloudFilePanel::IsAvailable() {
    return G::CloudFilePluginProxy()->GetPlugin() != nullptr;
}

// The records are joined as they are, without quoting, so each must be a JSON value already. Files
// without a link are left out, and with no file left the result is an empty list, "[]".
std::string CEMailCloudFilePanel::ToJsJson(const draft_attachment_list_t& attachments) {
    std::vector<std::string> records;
    for (const auto& attachment : attachments)
        if (attachment->GetFileType() == draft_file_cloud && !attachment->IsAwaited())
            records.push_back(attachment->GetContent());
    return "[" + boost::join(records, ",") + "]";
}

void CEMailCloudFilePanel::Init(UI::CXmlForm* form, IEMailEditorCloudAction* action,
                                const std::string& draftId) {
    m_form = form;
    m_action = action;
    m_draftId = draftId;
    // Panels remove no entry when they go, so the dead ones are cleared here, whenever another
    // window opens.
    std::erase_if(g_panels, [](const auto& entry) { return entry.second.expired(); });
    // Needs a panel that a shared pointer owns already, or the entry would be empty. A window that
    // opens the same draft later takes the entry over.
    g_panels[draftId] = weak_from_this();
    m_button.Attach(form->FindControl("tb_cloudfile"), [this] { BtnCloudFile(); });
    m_button.SetVisible(IsAvailable());
}

void CEMailCloudFilePanel::BtnCloudFile() {
    // The callback holds the panel weakly, so a selection that is still open does not keep a
    // closed window's panel alive.
    if (auto* const plugin = G::CloudFilePluginProxy()->GetPlugin())
        plugin->PopForSelect(GetContext()->GetFolder().c_str(), nullptr,
                             new CCloudCallbackWrapper(
                                 BindWeak(weak_from_this(), &CEMailCloudFilePanel::__DoInsertCloudFiles)));
}

void CEMailCloudFilePanel::DoUpload(const std::vector<std::wstring>& paths) {
    draft_attachment_list_t awaited;
    for (const std::wstring& path : paths) {
        // The entry's path is UTF-8, so the wide path is converted once, in the capture, before
        // the search.
        const auto isIt = [full = CCodecConvertHelper::UnicodeToUtf8(path)](const auto& file) {
            return file->IsAwaited() && file->GetFullPath() == full;
        };
        // Such a file gets no second entry in the draft, but it stays in `paths` and is handed to
        // the plug-in again.
        if (std::ranges::any_of(m_action->GetFileList(), isIt)) // and its upload may have failed
            continue;
        const std::string id = UUIDHelper::RandomOne(),
                          name = CCodecConvertHelper::UnicodeToUtf8(FileActionUtils::GetFileName(path));
        std::string record;
        IEMailCloudFormat::Save({id, name, "", "", ""}, record);
        awaited.push_back(__MakeFile(id, name, record));
        awaited.back()->SetFullPath(path);
    }
    // Comes before the upload starts: __OnUploaded drops links for which no entry waits.
    m_action->OnAddCloudFileList(awaited);
    // The draft may have been closed meanwhile, and opened again.
    const auto done = [id = m_draftId](const items_t& items) {
        // An id without an entry gets an empty one here, whose lock gives null. A panel can also
        // outlive its window, so the native window is asked for as well.
        const auto panel = g_panels[id].lock();
        if (panel && panel->m_form->GetNativeWindow())
            panel->__OnUploaded(items);
        else
            LinkInStored(id, items);
    };
    CMiniComPointerT<IDllList> files;
    DllUtils::WStringListToDllList(paths, files.Receive());
    if (auto* const plugin = G::CloudFilePluginProxy()->GetPlugin())
        plugin->ShowForUploading(GetContext()->GetFolder().c_str(), files.Get(), m_form->GetNativeWindow(),
                                 new CCloudCallbackWrapper(done));
}

boost::shared_ptr<CDraftAttachmentInfo> CEMailCloudFilePanel::__MakeFile(const std::string& id,
                                                                         const std::string& name,
                                                                         const std::string& record) const {
    EMailNS::DraftAttachmentBean file;
    // An awaited file has a random id here and a linked one the plug-in's, so the cid can't tell
    // that the two belong together. FindAwaited goes by name for that reason.
    file.cid = "cloud_" + id;
    file.guid = m_draftId;
    file.filename = name;
    file.bAttachment = 1;
    file.fileType = draft_file_cloud;
    file.content = record;
    return CDraftAttachmentInfo::CreateNew(file);
}

// Without those that the person has taken out of the mail meanwhile.
void CEMailCloudFilePanel::__OnUploaded(items_t items) {
    std::erase_if(items, [this](const CCloudFileItemWrapper& item) {
        return !m_action || !FindAwaited(m_action->GetFileList(), item);
    });
    __DoInsertCloudFiles(items);
}

// Picked files come here directly, as nothing in the draft waits for them. Uploaded ones have
// passed __OnUploaded before.
void CEMailCloudFilePanel::__DoInsertCloudFiles(const items_t& items) {
    draft_attachment_list_t files;
    for (const CCloudFileItemWrapper& item : items)
        files.push_back(__MakeFile(item.GetGuid(), item.GetName(), item.ToJson()));
    if (m_action && !files.empty())
        m_action->OnAddCloudFileList(files);
}

} // namespace Varnu::PluginNS
