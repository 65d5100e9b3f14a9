// Reading and writing the answer to a page, beside the JSON of Boost's property tree, which reads the same
// files.
#include "platform/json11/Json.h"

#include <benchmark/benchmark.h>

#include <boost/property_tree/json_parser.hpp>

#include <sstream>

using json11::Json;

namespace {

Json MakeMails() {
    std::string body;
    while (body.size() < 4000)
        body += "<p class=\"quote\">Gr\xC3\xBC\xC3\x9F"
                "e\r\n</p>";
    Json::array mails;
    for (int id = 0; id < 200; ++id)
        mails.push_back(
            Json::object{{"id", id}, {"subject", "Re: meeting"}, {"time", 1.7e9 + id}, {"content", body}});
    return mails;
}

void ParseJson(benchmark::State& state) {
    const std::string text = MakeMails().dump();
    std::string error;
    for (auto _ : state)
        benchmark::DoNotOptimize(Json::parse(text, error));
    state.SetBytesProcessed(state.iterations() * text.size());
}
BENCHMARK(ParseJson);

void ParsePropertyTree(benchmark::State& state) {
    const std::string text = MakeMails().dump();
    for (auto _ : state) {
        std::istringstream stream(text);
        boost::property_tree::ptree tree;
        read_json(stream, tree);
        benchmark::DoNotOptimize(tree);
    }
    state.SetBytesProcessed(state.iterations() * text.size());
}
BENCHMARK(ParsePropertyTree);

void DumpJson(benchmark::State& state) {
    const Json mails = MakeMails();
    for (auto _ : state)
        benchmark::DoNotOptimize(mails.dump());
    state.SetBytesProcessed(state.iterations() * mails.dump().size());
}
BENCHMARK(DumpJson);

void DumpPropertyTree(benchmark::State& state) {
    const std::string text = MakeMails().dump();
    std::istringstream in(text);
    boost::property_tree::ptree tree;
    read_json(in, tree);
    for (auto _ : state) {
        std::ostringstream out;
        write_json(out, tree, false);
        benchmark::DoNotOptimize(out.str());
    }
    state.SetBytesProcessed(state.iterations() * text.size());
}
BENCHMARK(DumpPropertyTree);

} // namespace
