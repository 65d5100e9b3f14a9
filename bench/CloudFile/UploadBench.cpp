#include "CloudFile/sync/StoreAddresses.h"
#include "bench/support/Stopwatch.h"
#include "tests/CloudFile/NetDisk.h"

#include <benchmark/benchmark.h>

#include <fstream>

namespace {

constexpr int kParts = 39; // a little over 200 MB

double MiBOf(const std::string& statusLine) {
    std::ifstream status("/proc/self/status");
    double kiB = 0;
    for (std::string word; status >> word;)
        if (word == statusLine)
            status >> kiB;
    return kiB / 1024;
}

// The requests of an upload, all parts by one process.
void UploadWithCurl(const std::filesystem::path& parts) {
    const auto host = CloudFileNS::CStoreHost::Front();
    const auto request = [&](const char* method, const std::string& query) {
        return "url = \"http://" + host.GetAuthority() + "/plain/file?" + query + "\"\nrequest = " + method +
               "\nheader = \"Authorization: " + StoreAddresses::Sign(host, method, "/plain/file", query) +
               "\"\nheader = \"Expect:\"\nnoproxy = *\nsilent\nfail\n";
    };
    const auto curl = [](const std::string& options) { return RunCommand({"curl", "-K", "-"}, options); };
    std::string error, all;
    const std::string upload =
        "uploadId=" +
        json11::Json::parse(curl(request("POST", "uploads=")), error)["uploadId"].string_value();
    for (int part = 1; part <= kParts; ++part)
        all += request("PUT", "partNumber=" + std::to_string(part) + "&" + upload) +
               "upload-file = " + (parts / std::to_string(part)).string() + "\nnext\n";
    auto listed = json11::Json::parse(curl(all + request("GET", upload)), error)["parts"].array_items();
    std::ranges::reverse(listed);
    const json11::Json body = json11::Json::object{{"parts", listed}};
    curl(request("POST", upload) + "data = " + json11::Json(body.dump()).dump() + "\n");
}

// 200 MB into the tests' store, beside curl with the same parts. Also by how much the program grows
// meanwhile.
TEST_F(NetDiskTest, LargeUpload) {
    {
        std::ofstream whole(folder / "file");
        for (int part = 1; part <= kParts; ++part)
            whole << MakeRandomFile(folder / std::to_string(part), kPartSize, part);
    }
    benchmark::RegisterBenchmark("Upload200MB",
                                 [&](benchmark::State& state) {
                                     double ours = 0, plain = 0;
                                     std::ofstream("/proc/self/clear_refs") << 5; // the peak counts from here
                                     const double before = MiBOf("VmRSS:");
                                     for (auto _ : state) {
                                         plain += Milliseconds([&] { UploadWithCurl(folder); });
                                         record_ptr record;
                                         ours += Milliseconds([&] { record = disk.Upload(folder / "file"); });
                                         ASSERT_TRUE(record && record->IsUploaded());
                                         disk.context->CloudFileInfoManager()->DeleteItem(record->m_guid);
                                         remove_all(store / "objects");
                                     }
                                     state.counters = {{"ours_ms", ours / state.iterations()},
                                                       {"curl_ms", plain / state.iterations()},
                                                       {"ratio", ours / plain},
                                                       {"growth_MiB", MiBOf("VmHWM:") - before}};
                                 })
        ->Iterations(7)
        ->Unit(benchmark::kMillisecond);
    benchmark::RunSpecifiedBenchmarks();
}

} // namespace
