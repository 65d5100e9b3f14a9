/*
 * Checks that posted key-value pairs reach a registered record component as one JSON text per
 * post, with a version appended. The test waits on the database loop before it clears the sink and
 * again before it reads it, so that records still under way can't blur the result.
 */
#include "Postwerk/helper/TraceService.h"
#include "DllUIWrapper/loop/AppLoop.h"
#include "kernel/Extcore.h"

#include <gmock/gmock.h>

#include <future>

namespace {

struct Sink : CBaseMiniComImplT<Sink, IUxRecordLib> {
    void PostRecord(const char* record) override { records.emplace_back(record); }
    static inline std::vector<std::string> records;
};

EXTCORE_REGISTER(Sink, "com.zorvan.plugin.uxrecord");

void WaitForRecords() {
    std::promise<void> done;
    Varnu::LoopNS::CDbLoop::GetInstance()->PriorityPost(-1, [&] { done.set_value(); });
    done.get_future().wait();
}

TEST(TraceService, SendsRecordsWithTheVersion) {
    WaitForRecords(); // of other tests
    Sink::records.clear();
    const std::string channel = Varnu::TraceService::GetChannelId();
    Varnu::TraceService::Post({{"action", "cache login"}, {"channel_id", channel}});
    Varnu::TraceService::Post({{"OS", "mac"}});
    WaitForRecords();
    // The order of the two records is left open, but the keys inside each must match as text.
    EXPECT_THAT(Sink::records, testing::UnorderedElementsAre(
                                   R"({"action": "cache login", "channel_id": "", "version": "1.0.0"})",
                                   R"({"OS": "mac", "version": "1.0.0"})"));
}

} // namespace
