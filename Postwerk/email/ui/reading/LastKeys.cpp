#include "Postwerk/email/ui/reading/LastKeys.h"

#include "DllUIWrapper/platform/DllApplication.h"
#include "DllUIWrapper/platform/UILoop.h"

#include <string_view>

namespace Varnu::PluginNS {
namespace {

constexpr char kTellAll[] = "window.nativeBridge?.tellAll?.() ?? callNative('told all')"; // or another page

// Hears the page say that it has told of all that was typed.
class CToldAll : public CBaseMiniComImplT<CToldAll, IJavascriptCallback> {
public:
    explicit CToldAll(std::shared_ptr<bool> told) : m_told(std::move(told)) {}

    void OnCall(const char*, const char* text, bool* handled, IJavascriptCallbackAsync*) override {
        if (!text || std::string_view(text) != "told all")
            return;
        *handled = true;
        UILoop::Post([told = m_told] { *told = true; }); // after what it has told
    }

private:
    const std::shared_ptr<bool> m_told;
};

// Hears of the end of the page's process. The page that comes in its place knows nothing of the question.
class CPageEnd : public CBaseMiniComImplT<CPageEnd, IDocumentEventCb> {
public:
    CPageEnd(std::shared_ptr<bool> ended, std::shared_ptr<bool> told, boost::weak_ptr<UI::CChromeView> view)
        : m_ended(std::move(ended))
        , m_told(std::move(told))
        , m_view(std::move(view)) {}

    void OnTitleChanged(const wchar_t*) override {}
    void OnLoadError(const char*) override { *m_ended = true; }
    void OnLoadFinished() override {
        *m_ended = false;
        if (const auto view = *m_told ? nullptr : m_view.lock())
            view->CallJS(kTellAll);
    }

private:
    const std::shared_ptr<bool> m_ended, m_told;
    const boost::weak_ptr<UI::CChromeView> m_view;
};

} // namespace

void CLastKeys::Attach(const boost::shared_ptr<UI::CChromeView>& view) {
    m_view = view;
    m_view->AddJavaCallback(new CToldAll(m_told));
    m_view->SetDocumentEventCallback(new CPageEnd(m_ended, m_told, m_view));
}

void CLastKeys::Await() const {
    constexpr int kPatience = 10'000;
    if (*m_ended)
        return;
    const auto told = m_told, ended = m_ended;
    *told = false;
    m_view->CallJS(kTellAll);
    const UIPostScope patience(UILoop::DelayPost([told] { *told = true; }, kPatience));
    while (!*told && !*ended && CDllApplication::RunLoop()) {
    }
}

} // namespace Varnu::PluginNS
