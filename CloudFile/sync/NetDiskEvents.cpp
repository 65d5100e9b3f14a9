#include "CloudFile/sync/NetDiskEvents.h"

#include "CloudFile/helper/TextCodecUtils.h"
#include "CloudFile/sync/CloudFileProcessQueue.h"
#include "CloudFile/sync/StoreAddresses.h"
#include "DllUIWrapper/dlg/ToastDialog.h"
#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/Callback.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "platform/json11/ParseOrNull.h"

#include <boost/algorithm/string.hpp>
#include <boost/make_shared.hpp>

#include <climits>

namespace Varnu {
namespace {

namespace errc = boost::system::errc;
using boost::system::error_code;
using json11::Json;
using LangUtils::GetMText;
using UI::Dlg::CToastDialog;

// A socket's errors have the same numbers as those of an upload, in another category.
std::wstring Describe(const error_code& error) {
    if (error.category() != boost::system::generic_category())
        return GetMText("net connect error!") + (L"\n" + TextCodecUtils::Guess(error.message()));
    return GetMText(error.value() == errc::connection_refused
                        ? "The cloud store has refused the request."
                        : "The cloud store's answer can't be read. The network may want you to sign in.");
}

std::wstring Describe(int status, const Json& answer) {
    if (!answer.is_object())
        return Describe(make_error_code(status >= 400 ? errc::connection_refused : errc::io_error));
    const auto text = [&](const char* name) { return TextCodecUtils::Guess(answer[name].string_value()); };
    return AnyFormatString(GetMText("code: %1%\nmessage: %2%\nrequestId: %3%"), text("code"), text("message"),
                           text("requestId"));
}

// What the store learns of while it answers comes with the status 200, too.
bool IsFailure(int status, const Json& answer) {
    return status != 200 || !answer["code"].string_value().empty();
}

// Null for an object that isn't a file of a net disk.
record_ptr ToRecord(const Json& object) {
    const std::string& key = object["key"].string_value();
    std::vector<std::string> segments, elements;
    boost::split(segments, key, boost::is_any_of("/"), boost::token_compress_on);
    boost::split(elements, key.substr(key.starts_with('/')), boost::is_any_of("/"));
    const std::string& changed = object["lastModified"].string_value();
    const auto time = StoreAddresses::ParseTime(changed);
    if (segments.size() < 3 || !time || *time < 0 || *time > INT_MAX - kLinkSeconds)
        return nullptr;

    const auto record = boost::make_shared<Bean::CCloudFileInfoBean>();
    record->m_guid = record->m_fileMD5 = segments[1];
    record->m_key = record->m_guid + record->m_fileMD5;
    record->m_fileName = segments[2];
    record->m_len = static_cast<unsigned long long>(std::clamp(object["size"].number_value(), 0.0, 0x1p53));
    record->m_createDate = *time;
    record->m_expiry = *time + kLinkSeconds;
    record->m_url = StoreAddresses::MakeLink(StoreAddresses::MakePath(elements), changed);
    record->m_state = Bean::cloudfile_uploaded;
    return record;
}

} // namespace

void CGetFilesCallback::OnError(const error_code& error) {
    CToastDialog::ShowMessage(Describe(error));
}

void CGetFilesCallback::OnFinished(int status, const std::string& body) {
    const Json answer = json11::ParseOrNull(body);
    if (IsFailure(status, answer) || !answer.is_object())
        return CToastDialog::ShowMessage(Describe(status, answer));
    record_list_t records;
    for (const Json& object : answer["contents"].array_items())
        if (const record_ptr record = ToRecord(object); record && !record->IsExpired())
            records.push_back(record);
    // One content may lie there under several names. The first one's link is kept.
    std::ranges::sort(records, std::greater(), &Bean::CCloudFileInfoBean::m_createDate);
    CallCopy(m_callback, true, records);
}

void CInitMultipartUploadCallback::OnProgress(unsigned long long done, unsigned long long total) {
    GetContext()->PostNotice([percent = int(done * 100 / total), guid = m_guid](CNotifyManager& hub) {
        hub.OnFileUploadProgress.Fire(percent, guid);
    });
}

void CInitMultipartUploadCallback::OnError(const error_code& error) {
    const auto records = GetContext()->CloudFileInfoManager();
    if (error == make_error_code(errc::bad_file_descriptor)) {
        CToastDialog::ShowMessage(GetMText("Read file error. Please select to upload."));
        GetContext()->CloudFileProcessQueue()->CancelUpload(m_guid);
        records->DeleteItem(m_guid);
    } else {
        CToastDialog::ShowMessage(Describe(error));
        records->SetItemState(m_guid, Bean::cloudfile_failed);
    }
}

void CInitMultipartUploadCallback::OnFinished(int status, const std::string& body) {
    const Json answer = json11::ParseOrNull(body);
    const bool isFailed = IsFailure(status, answer);
    if (isFailed)
        CToastDialog::ShowMessage(Describe(status, answer));
    GetContext()->CloudFileInfoManager()->SetItemState(m_guid, isFailed ? Bean::cloudfile_failed
                                                                        : Bean::cloudfile_uploaded);
}

} // namespace Varnu
