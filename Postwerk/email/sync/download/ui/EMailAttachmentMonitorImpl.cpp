#include "DllUIWrapper/helper/format/WideText.h"
#include "Postwerk/email/protocol/EMailCloudFormat.h"
#include "Postwerk/email/sync/download/EMailAttachmentMonitor.h"
#include "Postwerk/helper/Questions.h"

#include "DllUIWrapper/dlg/FileDialogs.h"
#include "DllUIWrapper/dlg/ToastDialog.h"
#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/BindWeak.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/SystemSettings.h"
#include "DllUIWrapper/helper/file/FileActionUtils.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/helper/file/PathUtils.h"
#include "DllUIWrapper/helper/file/SafeFileHelper.h"
#include "DllUIWrapper/helper/format/WebURLEncoder.h"
#include "DllUIWrapper/loop/PlaceLoops.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "DllUIWrapper/wrapper/OSCallManager.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/model/part/EMailAttachmentSystemManager.h"
#include "Postwerk/email/model/part/EMailPartInfo.h"
#include "Postwerk/email/protocol/EMailUtils.h"
#include "Postwerk/email/store/bean/EMailPartBeans.h"
#include "Postwerk/email/sync/download/AttachmentFiles.h"
#include "Postwerk/email/sync/download/EMailPartRequestQueue.h"
#include "Postwerk/notify/AppActions.h"
#include "Postwerk/notify/EMailUINotifyManager.h"

#include <boost/algorithm/string/join.hpp>
#include <boost/make_shared.hpp>

#include <filesystem>

namespace Varnu::PluginNS {
namespace {

using LangUtils::GetMText;
using part_t = boost::shared_ptr<CEMailAttachmentPartInfo>;
using bytes_t = IEMailAttachmentSystemManager::bytes_t;

// When what lies there was written, if anything does.
using written_t = std::optional<std::filesystem::file_time_type>;

written_t WrittenAt(const std::filesystem::path& file) {
    std::error_code error;
    const auto time = std::filesystem::last_write_time(file, error);
    return error ? written_t() : time;
}

bool Holds(const std::filesystem::path& file, const std::string& bytes) {
    std::error_code error;
    return std::filesystem::file_size(file, error) == bytes.size() &&
           FileContentHelper::Load(file.string()) == bytes;
}

std::filesystem::path FreePathBeside(const std::filesystem::path& file) {
    std::set<std::string> taken;
    std::filesystem::path free = file;
    for (std::error_code error; exists(symlink_status(free, error));)
        free.replace_filename(AttachmentFiles::Distinct(file.filename(), taken));
    return free;
}

bool IsCloudFile(const part_t& part) {
    return part->GetBeanType() == EMailNS::kCloudPart;
}

// Without a site for that page, the file's own link.
void OpenCloudPage(const std::string& reference) {
    if (const std::string& site = CSystemSettings::Get("cloudFileSite").string_value(); !site.empty())
        COSCallManager::GetInstance()->OpenUrl(
            Wide(site + "/cloudfile/index.html?file=" + CWebURLEncoder::EncodeEx(reference, false)));
    else if (IEMailCloudFormat::record_t file; IEMailCloudFormat::Load(file, reference))
        OSCallWrapper::OpenLink(std::get<3>(file));
}

// These run away from the UI thread.

void TellThatItIsNotSaved(const std::wstring& name) {
    UILoop::Post([name] {
        CAppActions::Table().showError(AnyFormatString(GetMText("%1% could not be saved."), name));
    });
}

// Another program may have deleted the mail while it stood in a list.
void TellThatItIsGone() {
    UI::Dlg::CToastDialog::ShowMessage(GetMText("no such email."));
}

// How many of them a message names: with more, a screen would have no room for the buttons.
std::size_t CountNamed(const std::vector<std::string>& names) {
    constexpr std::size_t kMostBytes = 800;
    std::size_t bytes = 0;
    const auto isBeyond = [&](const std::string& name) { return (bytes += name.size() + 2) > kMostBytes; };
    return std::max<std::size_t>(std::ranges::find_if(names, isBeyond) - names.begin(), 1);
}

std::wstring Listed(std::vector<std::string> names) {
    if (const std::size_t named = CountNamed(names); named < names.size()) {
        names.resize(named);
        names.emplace_back("\u2026");
    }
    return Wide(boost::join(names, ", "));
}

void OpenCopy(const std::string& name, const std::wstring& path) {
    path.empty() ? TellThatItIsNotSaved(Wide(name)) : AttachmentFiles::Open(path);
}

// Files that were asked for together, in one folder.
class CSavedTogether {
public:
    // None is awaited any more. A full disk refuses many.
    ~CSavedTogether() {
        if (!m_refused.empty())
            TellThatItIsNotSaved(Listed(m_refused));
    }

    // `replaced` is what lay there when the person was asked. On a slow line, another file of that name may
    // have been saved since.
    void Save(const std::filesystem::path& wanted, const written_t& replaced, const std::string& bytes) {
        const bool isFree = WrittenAt(wanted) == replaced || Holds(wanted, bytes);
        const auto file = isFree ? wanted : FreePathBeside(wanted);
        const std::wstring path = Wide(file.string());
        if (!CSafeFileHelper::SaveAs(file, bytes))
            m_refused.push_back(file);
        else if (++m_count == 1)
            UI::Dlg::CToastDialog::ShowMessage(
                AnyFormatString(GetMText("%1% has been saved."), FileActionUtils::GetFileName(path)));
        else
            UI::Dlg::CToastDialog::ShowMessage(
                AnyFormatString(GetMText("%1% files have been saved."), m_count));
    }

private:
    int m_count = 0;
    std::vector<std::string> m_refused; // paths
};

struct place_t {
    written_t replaced;
    boost::shared_ptr<CSavedTogether> together;
};

// What is to be done with a part once it is here.
struct AttachmentRequestInfo {
    std::map<std::filesystem::path, place_t> savePaths;
    bool open = false;
};

class CEMailAttachmentMonitorImpl : public IEMailAttachmentMonitor,
                                    public boost::enable_shared_from_this<CEMailAttachmentMonitorImpl> {
public:
    explicit CEMailAttachmentMonitorImpl(const boost::shared_ptr<CEMailContext>& context)
        : IEMailAttachmentMonitor(context) {
        if (const auto hub = context->UINotifyManager())
            m_downloads = hub->onAttachmentDownloaded.Add([this](int mailId, const std::string& partId) {
                __OnAttachmentDownloaded(EMailPartGenerateKey(mailId, partId));
            });
    }

    void Download(const std::string& key) override {
        const part_t part = __FindPart(key);
        if (!part)
            TellThatItIsGone();
        else if (!IsCloudFile(part))
            __SaveAs(key, AttachmentFiles::NameOf(part->GetFileName()));
    }

    void SaveOnePart(int mailId, const std::string& partId, const std::string& fileName) override {
        __SaveAs(EMailPartGenerateKey(mailId, partId), AttachmentFiles::CleanName(fileName));
    }

    void Open(const std::string& key) override {
        const part_t part = __FindPart(key);
        if (!part)
            TellThatItIsGone();
        else if (IsCloudFile(part) && !part->IsEmpty())
            OpenCloudPage(part->GetLocalPath());
        else
            __Request(part).open = true;
    }

    void OpenByLocalPath(const std::string& key, const std::wstring& fileName) override {
        const std::string wanted = Utf8(fileName);
        __Read(key, [wanted](const std::string& name, const bytes_t& bytes) {
            OpenCopy(name, AttachmentFiles::WriteCopy(wanted.empty() ? name : wanted, *bytes));
        });
    }

    void DownloadAll(int mailId, const std::vector<std::string>& partIds,
                     const std::wstring& folder) override {
        std::vector<std::string> keys;
        for (const std::string& partId : partIds)
            keys.push_back(EMailPartGenerateKey(mailId, partId));
        __SaveAllAs(keys, folder);
    }

    void DownloadAllInUI(const std::vector<std::string>& keys) override {
        std::vector<std::string> valid;
        std::ranges::copy_if(keys, std::back_inserter(valid),
                             [](const auto& key) { return __Parse(key).first != 0; });
        if (!valid.empty())
            UI::Dlg::CFolderSelectDialog::Open(nullptr, GetMText("File Select"),
                                               BindWeak(weak_from_this(), &Self::__SaveAllAs, valid));
    }

    void DownloadAllInUI(const boost::shared_ptr<CEMailInfo>& mail) override {
        email_part_list_t parts;
        mail->GetAttachmentPartList(parts);
        std::vector<std::string> keys;
        for (const part_t& part : parts)
            keys.push_back(part->GetPrimaryKey());
        DownloadAllInUI(keys);
    }

    void DownloadInAttCenterWindow(const std::vector<std::string>& keys) override {
        if (keys.size() == 1)
            Download(keys.front());
        else
            DownloadAllInUI(keys);
    }

    void OnDownloadFailed(const std::string& key) override { m_requests.erase(key); }

private:
    using Self = CEMailAttachmentMonitorImpl;

    static std::pair<int, std::string> __Parse(const std::string& key) {
        std::pair<int, std::string> ids;
        EMailUtils::ParseAttachmentKey(key, ids.first, ids.second);
        return ids;
    }

    part_t __FindPart(const std::string& key) const {
        const auto [mailId, partId] = __Parse(key);
        const auto services = GetContext()->AppRes();
        const auto mail = services && mailId != 0 ? services->EMailInfoManager()->GetEMail(mailId) : nullptr;
        return mail ? mail->GetEMailPartById(partId) : nullptr;
    }

    void __SaveAs(const std::string& key, const std::string& fileName) {
        UI::Dlg::CSaveFileDialog::Open(nullptr, Wide(fileName), GetMText("All file|*.*"),
                                       BindWeak(weak_from_this(), &Self::__DoSaveAs, key));
    }

    // The dialog has asked before it gives the path of a file that exists.
    void __DoSaveAs(const std::string& key, bool, const std::wstring& path) {
        if (const part_t part = path.empty() ? nullptr : __FindPart(key))
            __Request(part).savePaths[Utf8(path)] = {WrittenAt(Utf8(path)),
                                                     boost::make_shared<CSavedTogether>()};
        else if (!path.empty()) // another program has taken the mail away meanwhile
            TellThatItIsNotSaved(path);
    }

    void __SaveAllAs(const std::vector<std::string>& keys, const std::wstring& folder) {
        if (folder.empty())
            return;
        struct file_t {
            std::string key;
            std::filesystem::path path;
            written_t replaced;
        };
        std::vector<file_t> files;
        std::set<std::string> names;
        std::vector<std::string> existing;
        for (const std::string& key : keys) {
            const part_t part = __FindPart(key);
            if (!part)
                return TellThatItIsNotSaved(folder);
            if (IsCloudFile(part))
                continue;
            const std::string name =
                AttachmentFiles::Distinct(AttachmentFiles::NameOf(part->GetFileName()), names);
            const std::filesystem::path path = Utf8(PathUtils::Combine(folder, name));
            if (files.emplace_back(key, path, WrittenAt(path)).replaced)
                existing.push_back(name);
        }
        if (!existing.empty() &&
            !Confirm(AnyFormatString(GetMText("File %1% already exists. Do you want to overwrite?"),
                                     Listed(existing))))
            return;
        const auto together = boost::make_shared<CSavedTogether>();
        std::size_t named = CountNamed(existing);
        for (const auto& [key, path, replaced] : files) {
            // What the question didn't name stays, and the new file comes beside it: a sender chooses the
            // order.
            const bool mayReplace = replaced && named && named--;
            if (const part_t part = __FindPart(key))
                __Request(part).savePaths[path] = {mayReplace ? replaced : written_t(), together};
        }
    }

    // Asks for the part. Its arrival or failure is told from the event loop, so the caller has time to say
    // what is wanted.
    AttachmentRequestInfo& __Request(const part_t& part) {
        const int mailId = part->GetEMailRecordId();
        if (part->IsEmpty()) {
            GetContext()->AppRes()->EMailPartRequestQueue()->PriorityPush(
                mailId, part->GetPartId(), CEMailPartRequestQueue::kUserPriority);
        } else {
            UILoop::Post([context = GetContext(), mailId, partId = part->GetPartId()] {
                if (const auto hub = context->UINotifyManager())
                    hub->onAttachmentDownloaded.Fire(mailId, partId);
            });
        }
        return m_requests[part->GetPrimaryKey()];
    }

    void __OnAttachmentDownloaded(const std::string& key) {
        const auto entry = m_requests.extract(key);
        const part_t part = entry ? __FindPart(key) : nullptr;
        if (!part)
            return;
        __Read(part->GetLocalPath(), [request = entry.mapped(), extension = part->GetExt()](
                                         const std::string& name, const bytes_t& bytes) {
            for (const auto& [path, place] : request.savePaths)
                CPlaceLoops::Post(path, [=] { place.together->Save(path, place.replaced, *bytes); });
            if (request.open)
                OpenCopy(name, AttachmentFiles::WriteReadOnlyCopy(name, extension, *bytes));
        });
    }

    // Calls back on the application loop, and only when the store has the content.
    void __Read(const std::string& localPath,
                const std::function<void(const std::string& name, const bytes_t& bytes)>& use) const {
        if (const auto services = GetContext()->AppRes())
            services->EMailAttachmentSystemManager()->AsyncGet(
                localPath, [use](bool found, const std::string& name, const bytes_t& bytes) {
                    if (found)
                        use(name, bytes);
                });
    }

    std::map<std::string, AttachmentRequestInfo> m_requests; // by part key
    UI::CTypedNotifyWrapper m_downloads;
};

} // namespace
} // namespace Varnu::PluginNS

boost::shared_ptr<Varnu::IEMailAttachmentMonitor>
Varnu::IEMailAttachmentMonitor::CreateOne(const boost::shared_ptr<CEMailContext>& context) {
    return boost::make_shared<PluginNS::CEMailAttachmentMonitorImpl>(context);
}
