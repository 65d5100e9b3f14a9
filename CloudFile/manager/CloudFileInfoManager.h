#pragma once

#include "CloudFile/context/EMailContext.h"
#include "CloudFile/manager/CloudFileInfoBean.h"
#include "DllUIWrapper/helper/BaseContextObject.h"

#include <functional>
#include <tuple>

namespace Varnu {

// The flag tells nothing of success; a failure is shown to the person and never answered.
using list_callback_t = std::function<void(bool flag, const record_list_t& records)>;

// For one answer: hands it on to the UI thread, where the callback also lets go of what it holds.
list_callback_t OnUIThread(list_callback_t callback);

// The only way to an account's records. Any thread; the operations run on the record loop in the order of
// their calls, and answer there.
class ICloudFileInfoManager : public CBaseContextObject {
public:
    using query_t = std::tuple<int, std::string, int>; // page, search text, type of file

    static boost::shared_ptr<ICloudFileInfoManager> CreateOne(const context_ptr& context);
    using CBaseContextObject::CBaseContextObject;

    // Both give every record, the newest first; the first with false, for "there are no more".
    virtual void AsyncLoad(const query_t& query, const list_callback_t& callback) = 0;
    virtual void AsyncLoadAllFile(const list_callback_t& callback) = 0;
    virtual void Init() = 0;
    // A record for each path; a content that is known already keeps the one that it has.
    virtual void AddNewFiles(const std::vector<std::wstring>& paths, const list_callback_t& callback) = 0;
    virtual void SetItemState(const std::string& guid, Bean::cloudfile_state state) = 0;
    virtual void SetItemUploadId(const std::string& guid, const std::string& uploadId) = 0;
    virtual void SetItemUploadParts(const std::string& guid, int count) = 0;
    virtual void DeleteItem(const std::string& guid) = 0;
    virtual void DeleteItemList(const std::vector<std::string>& guids) = 0;
    virtual void AddNewBeans(const record_list_t& records) = 0; // those that aren't there

    // Waits for what was asked before.
    virtual void RunOut() = 0;
};

} // namespace Varnu
