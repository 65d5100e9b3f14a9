/*
 * Turns records into the item objects of the plug-in's interface and gives them to a delegate.
 */
#pragma once

#include "CloudFile/ICloudFile.h"
#include "CloudFile/manager/CloudFileInfoBean.h"
#include "DllUIWrapper/helper/ExtcoreLibHelper.h"

namespace Varnu {

using delegate_ptr = CMiniComPointerT<ICloudFilePluginDelegate>;

// The texts are pointers into the record's own strings, and the shared reference to the record
// keeps them alive as long as the item.
class INetDiskItemInfoImpl : public CBaseMiniComImplT<INetDiskItemInfoImpl, INetDiskItemInfo> {
public:
    explicit INetDiskItemInfoImpl(const record_ptr& record) : m_record(record) {}

    const char* GetUrl() override { return m_record->m_url.c_str(); }
    unsigned long long GetSize() override { return m_record->m_len; }
    const char* GetName() override { return m_record->m_fileName.c_str(); }
    int GetExpiry() override { return m_record->m_expiry; }
    const char* GetGuid() override { return m_record->m_guid.c_str(); }

private:
    const record_ptr m_record;
};

// No files are a null list.
inline void HandOver(const delegate_ptr delegate, const record_list_t& records) {
    const auto items = records.empty() ? nullptr : ExtcoreLibHelper::CreateIDllList();
    // With no records the loop body never runs, so the null `items` isn't touched.
    for (const record_ptr& record : records)
        items->Add(new INetDiskItemInfoImpl(record));
    if (delegate)
        delegate->OnGetCloudFiles(true, items.Get());
}

} // namespace Varnu
