#include "platform/viewkit/Application.h"
#include "platform/viewkit/Browser.h"
#include "platform/viewkit/Services.h"
#include "platform/viewkit/Testing.h"
#include "platform/viewkit/webengine/bench/BareView.h"

#include <benchmark/benchmark.h>

#include <chrono>

// How long a further browser view takes from its making until its page is there: the toolkit's, in a window
// of its own, beside one of Qt's.

namespace {

using namespace ZQ::UI;
using ZQ::Testing::Settle;
using ZQ::Testing::WaitFor;

struct Loaded : CBaseMiniComImplT<Loaded, IDocumentEventCb> {
    void OnTitleChanged(const wchar_t*) override {}
    void OnLoadError(const char*) override {}
    void OnLoadFinished() override { done = true; }
    bool done = false;
};

class ToolkitView {
public:
    explicit ToolkitView(const char* url) {
        const std::string text(url);
        m_window =
            GetApplication()->GetServiceContainer()->GetXmlUIService()->CreateNativeWindow("browser.xml");
        auto* view =
            static_cast<IChromeViewAction*>(m_window->FindControl("view")->GetAction("IChromeViewAction"));
        view->SetDocumentEventCallback(m_loaded.Get());
        view->OpenUrl(std::wstring(text.begin(), text.end()).c_str());
        m_window->Show();
    }
    ~ToolkitView() { m_window->Close(1); }
    bool IsLoaded() const { return m_loaded->done; }

private:
    CMiniComPointerT<INativeWindow> m_window;
    const CMiniComPointerT<Loaded> m_loaded{new Loaded};
};

template <class View>
void OpenFurther(benchmark::State& state) {
    constexpr const char* kPage = "data:text/html,<p>text</p>";
    CreateApplication();
    ZQ::Testing::AddLayout("browser.xml", R"(<window id="b" width="400" height="300">
        <browser name="view" weight="1"/></window>)");
    const ToolkitView first(kPage); // starts the engine
    WaitFor([&] { return first.IsLoaded(); });
    for (auto _ : state) {
        const auto start = std::chrono::steady_clock::now();
        {
            const View further(kPage);
            WaitFor([&] { return further.IsLoaded(); });
            state.SetIterationTime(
                std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
        }
        Settle();
    }
}

BENCHMARK(OpenFurther<ToolkitView>)->UseManualTime()->Unit(benchmark::kMillisecond);
BENCHMARK(OpenFurther<Viewkit::BareView>)->UseManualTime()->Unit(benchmark::kMillisecond);

} // namespace
