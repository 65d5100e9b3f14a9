/*
 * Exchanges avatars with the cloud store and remembers for each address the day of the last
 * exchange, so that the store isn't asked again on that day. Each public method first loads these
 * days from the record file if a store is set, and each change writes the whole map back on
 * another loop. A transfer ends in a callback that posts its reply to the UI thread, where the
 * maps of days, uploads and downloads are used without a lock. If the client refuses a transfer,
 * the same end is called at once with an empty reply.
 */
#include "Postwerk/avatar/CloudAvatarManager.h"

#include "CloudFile/StoreSettings.h"
#include "DllUIWrapper/helper/AtExitManager.h"
#include "DllUIWrapper/helper/Callback.h"
#include "DllUIWrapper/helper/TimeHelper.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/loop/AppLoop.h"
#include "DllUIWrapper/loop/OrderedPoster.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/avatar/CloudFileClient.h"
#include "platform/json11/ParseOrNull.h"

#include <boost/make_shared.hpp>

#include <unordered_map>

namespace Varnu {
namespace {

using json11::Json;
using bytes_t = ICloudAvatarManager::bytes_t;

// The body may be null only while the status is 0. The tests look at the status first and so never
// reach into a null body.
struct reply_t {
    bool IsSuccess() const { return status >= 200 && status < 300; }
    bool HasObject() const { return IsSuccess() && !body->empty(); }
    // What a network sends in the store's place, until the person has signed in to it.
    bool IsPage() const { return status == 200 && !body->empty() && body->front() == '<'; }

    int status = 0; // when none came
    bytes_t body = {};
};

// Hands the end of a transfer to the UI thread.
class CTransferCallback : public CBaseMiniComImplT<CTransferCallback, ICloudFileProgress> {
public:
    explicit CTransferCallback(std::function<void(const reply_t&)> done) : m_done(std::move(done)) {}

    void OnProgress(unsigned long long, unsigned long long) override {}
    void OnFinish(int status, const char* body, int length) override {
        const reply_t reply{status, boost::make_shared<std::vector<unsigned char>>(body, body + length)};
        // A sign-in page thus becomes a reply without status: an upload counts as failed, and a
        // download leaves no record, so that the store is asked again.
        __Post(reply.IsPage() ? reply_t{} : reply);
    }
    void OnError(int, int) override { __Post({}); }

private:
    void __Post(const reply_t& reply) {
        UILoop::Post([done = m_done, reply] { done(reply); });
    }

    const std::function<void(const reply_t&)> m_done;
};

// The Julian Day Number of the date in UTC.
int Today() {
    // Counts from the day of the Unix epoch, 2440588: 1700000000 seconds are 19675 full days and
    // give 2460263. The day changes at midnight UTC.
    return 2440588 + int(TimeHelper::TickCount() / 86400);
}

// In the place of a day: the person's picture has not reached the store, whose own is older.
constexpr int kUnsent = -1;

std::wstring RecordFile() {
    return CGlobalPathManager::GetAppFolderFile("avatar.json");
}

class CCloudAvatarManager : public ICloudAvatarManager, public CSingletonSupportT<CCloudAvatarManager> {
public:
    void UploadAvatar(const std::string& address, const bytes_t& bytes,
                      const boost::function<void(bool)>& done) override {
        __Init();
        // Noted before the transfer, so that the mark is kept even if the program ends during it;
        // a download would otherwise bring back the older picture.
        __Note(address, kUnsent);
        // The count rises for a refused upload, too. If a second picture comes while the first is
        // sent, the end finds 2 and leaves the address marked as unsent.
        if (++m_uploads[address] > 1)
            return CallCopy(done, false);
        const auto onEnd = [=, this](const reply_t& reply) {
            // Taking the entry out lets the next upload start at 1. The end may run only once for
            // each transfer, since a second time there would be no entry to read.
            if (const bool isNewest = m_uploads.extract(address).mapped() == 1; isNewest && reply.IsSuccess())
                __Note(address, Today());
            CallCopy(done, reply.IsSuccess());
        };
        const CMiniComPointerT<ICloudFileProgress> progress = new CTransferCallback(onEnd);
        if (m_client.Upload(address, bytes->data(), int(bytes->size()), progress.Get(),
                            CloudFileNS::cloud_file_avatar) != 0)
            onEnd({});
    }

    void AsyncGetAvatar(const std::string& address,
                        const boost::function<void(int, bytes_t)>& done) override {
        __Init();
        if (address.empty() || __IsUpToDate(address))
            return CallCopy(done, 1, nullptr);
        auto& waiting = m_downloads[address];
        // `done` must be in the list before the download starts: a refusal ends it inside
        // __Download, which takes the list away. Later callers for the address join the list and
        // start no transfer.
        waiting.push_back(done);
        if (waiting.size() == 1)
            __Download(address, [=, this](const reply_t& reply) { __OnDownloaded(address, reply); });
    }

    // Asks the store whatever the records say, and leaves them alone. A status of 404 gives false
    // and true, while 500, no status or an empty body give false twice.
    void AsyncCheckAvatar(const std::string& address,
                          const boost::function<void(bool, bool)>& done) override {
        __Init();
        __Download(address,
                   [done](const reply_t& reply) { CallCopy(done, reply.HasObject(), reply.status == 404); });
    }

private:
    // Must run before the first note, which would otherwise overwrite the file without the earlier
    // records. While no store is set, nothing is marked as done, so that a later call can still
    // start.
    void __Init() {
        if (m_initialised || !IsAvailable())
            return;
        m_initialised = true;
        m_client.Start();
        CAtExitManager::RegisterCallback([this] { m_client.Stop(); });
        // If the file can't be parsed there are no records, and every address may be asked about
        // again.
        const Json records = json11::ParseOrNull(FileContentHelper::Load(RecordFile()));
        for (const Json& record : records.array_items())
            m_days[record["addr"].string_value()] = record["record"].int_value();
    }

    void __Download(const std::string& address, const std::function<void(const reply_t&)>& onEnd) {
        const CMiniComPointerT<ICloudFileProgress> progress = new CTransferCallback(onEnd);
        if (m_client.Download(address, progress.Get(), CloudFileNS::cloud_file_avatar) != 0)
            onEnd({});
    }

    void __OnDownloaded(const std::string& address, const reply_t& reply) {
        // What the person has saved meanwhile is newer.
        const bool isOutdated = __IsUpToDate(address);
        const bytes_t bytes = reply.HasObject() && !isOutdated ? reply.body : nullptr;
        // A refusal such as 404 settles the day like a picture does, but a reply without status
        // doesn't. An outdated reply must not note the day, or it would wipe out the mark of an
        // unsent picture.
        if (bytes || (reply.status >= 400 && !isOutdated))
            __Note(address, Today());
        // Taken out before the calls, so that a callback which asks again can't change the list
        // under the loop.
        const auto waiting = m_downloads.extract(address);
        for (const auto& done : waiting.mapped())
            CallCopy(done, bytes ? 0 : 1, bytes);
    }

    bool __IsUpToDate(const std::string& address) const {
        const auto record = m_days.find(address);
        // Compared for equality, so that a record from a later day doesn't hold back questions
        // once the clock is set back.
        return record != m_days.end() && (record->second == Today() || record->second == kUnsent);
    }

    void __Note(const std::string& address, int day) {
        m_days[address] = day;
        // The task gets its own copy of the map, as m_days may change while it writes. These tasks
        // must run in order, or an older state would end up in the file.
        m_writer.Post([days = m_days] {
            Json::array records;
            for (const auto& [address, day] : days)
                records.push_back(Json::object{{"addr", address}, {"record", day}});
            FileContentHelper::Save(RecordFile(), Json(records).dump());
        });
    }

    bool m_initialised = false;
    std::map<std::string, int> m_days;              // of the last exchange
    std::unordered_map<std::string, int> m_uploads; // with the number of pictures since the one under way
    std::unordered_map<std::string, std::vector<boost::function<void(int, bytes_t)>>> m_downloads;
    Network::CCloudFileClient m_client;
    COrderedPoster m_writer{LoopNS::CDbLoop::GetInstance()->GetLoop()};
};

} // namespace

bool ICloudAvatarManager::IsAvailable() {
    return CloudFileNS::CStoreHost::Regional().IsSet();
}

} // namespace Varnu

Varnu::ICloudAvatarManager* G::CloudAvatarManager() {
    return Varnu::CCloudAvatarManager::GetInstance();
}
