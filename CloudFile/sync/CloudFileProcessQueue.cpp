#include "CloudFile/sync/CloudFileProcessQueue.h"

#include "CloudFile/sync/CloudFileNetworkManager.h"
#include "DllUIWrapper/dlg/ToastDialog.h"
#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/Callback.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"

#include <boost/make_shared.hpp>

#include <set>

namespace Varnu {
namespace {

using LangUtils::GetMText;
using UI::Dlg::CToastDialog;

// The pushed files are mostly among the stored ones, and count once.
bool HaveRoom(const record_list_t& pushed, record_list_t stored) {
    std::set<std::string> guids;
    unsigned long long size = 0;
    for (const record_ptr& record : pushed)
        if (guids.insert(record->m_guid).second)
            size += record->m_len;
    std::erase_if(stored, [&](const record_ptr& record) { return guids.contains(record->m_guid); });
    return size + GetUsedSpace(stored) <= kStoreSize;
}

class CloudFileProcessQueueImpl : public ICloudFileProcessQueue {
public:
    using ICloudFileProcessQueue::ICloudFileProcessQueue;

    void Push(const record_list_t& records, const list_callback_t& callback) override {
        GetContext()->CloudFileInfoManager()->AsyncLoadAllFile(
            OnUIThread([=, this](bool, const record_list_t& stored) {
                HaveRoom(records, stored) ? __Admit(records, callback) : __Refuse(records);
            }));
    }
    void GetFileList(const list_callback_t& callback) override {
        GetContext()->CloudFileNetworkManager()->ListFile(callback);
    }
    void CancelUpload(const std::string& guid) override {
        GetContext()->CloudFileNetworkManager()->CancelUpload(guid);
    }

private:
    void __Refuse(const record_list_t& records) {
        CToastDialog::ShowMessage(GetMText("out of max size!"));
        for (const record_ptr& record : records)
            Remove(record->m_guid);
    }

    // The uploads start before the answer, so whoever loads their records then finds them uploading.
    void __Admit(const record_list_t& records, const list_callback_t& callback) {
        record_list_t admitted;
        std::string emptyFiles;
        for (const record_ptr& record : records) {
            if (record->m_len == 0) {
                emptyFiles += "\n" + record->m_fileName;
                Remove(record->m_guid);
            } else {
                admitted.push_back(record);
                GetContext()->CloudFileNetworkManager()->UploadFile(record);
            }
        }
        if (!emptyFiles.empty())
            CToastDialog::ShowMessage(AnyFormatString(GetMText("File can not be null: %1%"),
                                                      CCodecConvertHelper::Utf8ToUnicode(emptyFiles)));
        if (!admitted.empty())
            CallCopy(callback, true, admitted);
    }
};

} // namespace

boost::shared_ptr<ICloudFileProcessQueue> ICloudFileProcessQueue::CreateOne(const context_ptr& context) {
    return boost::make_shared<CloudFileProcessQueueImpl>(context);
}

void ICloudFileProcessQueue::Remove(const std::string& guid) {
    CancelUpload(guid);
    GetContext()->CloudFileInfoManager()->DeleteItem(guid);
}

unsigned long long GetUsedSpace(const record_list_t& records) {
    unsigned long long size = 0;
    for (const record_ptr& record : records)
        size += record->IsFailed() || record->IsExpired() ? 0 : record->m_len;
    return size;
}

} // namespace Varnu
