#include "CloudFile/sync/MultipartUpload.h"

#include "CloudFile/helper/FileHashUtils.h"
#include "CloudFile/manager/CloudFileInfoManager.h"
#include "CloudFile/sync/BceAuthentication.h"
#include "CloudFile/sync/StoreAddresses.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "platform/json11/ParseOrNull.h"

#include <boost/asio/post.hpp>
#include <boost/make_shared.hpp>

#include <sys/stat.h>

namespace Varnu {
namespace {

namespace errc = boost::system::errc;
using json11::Json;

std::optional<std::pair<unsigned long long, std::time_t>> StateOf(const std::string& path) {
    struct stat status {};
    if (stat(path.c_str(), &status) != 0)
        return std::nullopt;
    return std::pair(status.st_size, status.st_mtime);
}

} // namespace

MultipartUploadImpl::MultipartUploadImpl(const context_ptr& context, boost::asio::io_context& io)
    : CBaseContextObject(context)
    , m_io(io) {}

void MultipartUploadImpl::MultipartUpload(const record_ptr& record,
                                          const boost::shared_ptr<IUploadClientEvent>& events) {
    m_record = record;
    m_events = events;
    boost::asio::post(m_io, [self = shared_from_this()] { self->__Start(); });
}

void MultipartUploadImpl::__Start() {
    const auto& record = *m_record;
    m_fileState = StateOf(record.m_fullPath);
    const std::wstring path = CCodecConvertHelper::Utf8ToUnicode(record.m_fullPath);
    if (!m_fileState || m_fileState->first != record.m_len ||
        (CFileHashUtils::HashFile(path) != record.m_fileMD5 &&
         CFileHashUtils::HashWholeFile(path) != record.m_fileMD5))
        return __Fail(errc::bad_file_descriptor);
    m_file.open(record.m_fullPath, std::ios::binary);
    m_path = StoreAddresses::MakePath({GetContext()->GetUserId(), record.m_fileMD5, record.m_fileName});
    m_totalParts = int((record.m_len + kPartSize - 1) / kPartSize);

    // The parts that the store has may be those of an older content.
    m_isResumed = !record.m_uploadId.empty() && m_fileState->second <= record.m_createDate;
    if (!m_isResumed)
        return __InitiateMultipartUpload();
    m_uploadId = record.m_uploadId;
    m_sentParts = std::clamp(record.m_alreadyUploadParts, 0, m_totalParts);
    if (m_sentParts > 0)
        OnProgress(__GetSentBytes(), record.m_len);
    __PrepareUpload();
}

void MultipartUploadImpl::__InitiateMultipartUpload() {
    m_isResumed = false;
    GetContext()->CloudFileInfoManager()->SetItemUploadId(m_record->m_guid, "");
    __SetSentParts(0);
    __Send<CInitMultipartUploadClient>(
        file_auth_context_t{StoreAddresses::Sign(m_host, "POST", m_path, "uploads="), m_record->m_url},
        &MultipartUploadImpl::__OnInitiated);
}

void MultipartUploadImpl::__OnInitiated(const http_reply_t& reply) {
    const auto answer = __Parse(reply);
    if (!answer)
        return;
    m_uploadId = (*answer)["uploadId"].string_value();
    // The id must not make this program sign another request than it sends.
    if (m_uploadId.empty() || m_uploadId.find_first_of("&=") != m_uploadId.npos)
        return __Fail(errc::io_error);
    GetContext()->CloudFileInfoManager()->SetItemUploadId(m_record->m_guid, m_uploadId);
    __PrepareUpload();
}

void MultipartUploadImpl::__PrepareUpload() {
    const unsigned long long offset = __GetSentBytes();
    m_body.resize(std::min(kPartSize, m_record->m_len - offset));
    if (!m_file.seekg(offset).read(m_body.data(), m_body.size()) ||
        StateOf(m_record->m_fullPath) != m_fileState)
        return __Fail(errc::bad_file_descriptor);
    m_sentParts < m_totalParts ? __UploadPart() : __ListParts();
}

void MultipartUploadImpl::__UploadPart() {
    __Send<CUploadPartClient>(__Request("PUT", "partNumber=" + std::to_string(m_sentParts + 1) + "&"),
                              &MultipartUploadImpl::__OnPartUploaded);
}

void MultipartUploadImpl::__OnPartUploaded(const http_reply_t& reply) {
    if (!__IsAccepted(reply))
        return;
    __SetSentParts(m_sentParts + 1);
    OnProgress(__GetSentBytes(), m_record->m_len);
    __PrepareUpload();
}

void MultipartUploadImpl::__ListParts() {
    __Send<CListPartsClient>(__Request("GET", "", "&partNumberMarker=0"),
                             &MultipartUploadImpl::__OnPartsListed);
}

void MultipartUploadImpl::__OnPartsListed(const http_reply_t& reply) {
    const auto answer = __Parse(reply);
    if (!answer)
        return;
    std::map<int, std::string> eTags;
    for (const Json& part : (*answer)["parts"].array_items())
        eTags[part["partNumber"].int_value()] = part["eTag"].string_value();

    std::string parts;
    for (int number = 1; number <= m_totalParts; ++number) {
        if (!eTags.contains(number)) {
            __SetSentParts(number - 1); // for the next try
            return __Fail(errc::io_error);
        }
        parts += (number > 1 ? "," : "") + (R"({"partNumber":)" + std::to_string(number)) + R"(,"eTag":)" +
                 Json(eTags[number]).dump() + "}";
    }
    m_body = R"({"parts":[)" + parts + "]}";
    __CompleteMultipartUpload();
}

void MultipartUploadImpl::__CompleteMultipartUpload() {
    __Send<CCompleteMultipartUploadClient>(__Request("POST", ""), &MultipartUploadImpl::__OnCompleted);
}

// A login page has the status 200, too.
void MultipartUploadImpl::__OnCompleted(const http_reply_t& reply) {
    if (reply.status != 200 || __Parse(reply))
        OnFinished(reply.status, reply.body);
}

template <class Client, class Request>
void MultipartUploadImpl::__Send(const Request& request, step_t next) {
    const auto self = shared_from_this();
    const auto client = boost::make_shared<Client>(m_io, request, [self, next](const http_reply_t& reply) {
        if (self->IsRunning())
            (*self.*next)(reply);
    });
    client->SetCallback(self);
    client->Connect(m_host);
}

// With m_body, and a query that names the upload between two other pieces.
file_part_context_t MultipartUploadImpl::__Request(const char* method, const std::string& before,
                                                   const std::string& after) {
    const auto query = [&](const std::string& id) { return before + "uploadId=" + id + after; };
    return {StoreAddresses::Sign(m_host, method, m_path, query(m_uploadId)),
            m_path + "?" + query(BceAuthentication::__UriEncode(m_uploadId)), m_body};
}

// When it isn't, the upload has failed or begun anew.
bool MultipartUploadImpl::__IsAccepted(const http_reply_t& reply) {
    if (reply.status == 404 && m_isResumed)
        __InitiateMultipartUpload();
    else if (reply.status != 200)
        __Fail(errc::connection_refused);
    return reply.status == 200;
}

std::optional<Json> MultipartUploadImpl::__Parse(const http_reply_t& reply) {
    if (!__IsAccepted(reply))
        return std::nullopt;
    if (const Json answer = json11::ParseOrNull(reply.body); answer.is_object())
        return answer;
    __Fail(reply.body.empty() ? errc::bad_message : errc::io_error);
    return std::nullopt;
}

void MultipartUploadImpl::__SetSentParts(int count) {
    m_sentParts = count;
    GetContext()->CloudFileInfoManager()->SetItemUploadParts(m_record->m_guid, count);
}

unsigned long long MultipartUploadImpl::__GetSentBytes() const {
    return std::min(m_sentParts * kPartSize, m_record->m_len);
}

void MultipartUploadImpl::__Fail(errc::errc_t error) {
    OnError(make_error_code(error));
}

void MultipartUploadImpl::OnProgress(unsigned long long done, unsigned long long total) {
    m_events->OnProgress(done, total);
}

void MultipartUploadImpl::OnError(const boost::system::error_code& error) {
    if (!m_ended.exchange(true))
        m_events->OnError(error);
}

void MultipartUploadImpl::OnFinished(int status, const std::string& body) {
    if (!m_ended.exchange(true))
        m_events->OnFinished(status, body);
}

} // namespace Varnu
