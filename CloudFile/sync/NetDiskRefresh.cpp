#include "CloudFile/sync/NetDiskRefresh.h"

#include "CloudFile/sync/CloudFileProcessQueue.h"

#include <set>

namespace Varnu {
namespace {

std::set<std::string> UploadedAmong(const record_list_t& records) {
    std::set<std::string> guids;
    for (const record_ptr& record : records)
        if (record->IsUploaded())
            guids.insert(record->m_guid);
    return guids;
}

// Every load is asked for on the UI thread, too, so none comes between the deletion and the addition.
void Replace(const context_ptr& context, const std::set<std::string>& uploadedBefore,
             const record_list_t& listed) {
    context->CloudFileInfoManager()->AsyncLoadAllFile(OnUIThread([=](bool, const record_list_t& records) {
        std::vector<std::string> outdated;
        std::ranges::set_intersection(uploadedBefore, UploadedAmong(records), back_inserter(outdated));
        context->CloudFileInfoManager()->DeleteItemList(outdated);
        context->CloudFileInfoManager()->AddNewBeans(listed);
        if (const auto hub = context->NotifyManager())
            hub->OnFileSetStoreSizeProgress.Fire();
    }));
}

} // namespace

// A listing can't speak for an upload that ends after it was asked for.
void RefreshNetDisk(const context_ptr& context) {
    context->CloudFileInfoManager()->AsyncLoadAllFile(OnUIThread([=](bool, const record_list_t& before) {
        context->CloudFileProcessQueue()->GetFileList(OnUIThread(
            [=](bool, const record_list_t& listed) { Replace(context, UploadedAmong(before), listed); }));
    }));
}

} // namespace Varnu
