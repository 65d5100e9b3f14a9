#include "RichComposer/control/EditorPage.h"

#include "RichComposer/control/RichComposerView.h"

namespace Varnu::UI {
namespace {

constexpr int kPatience = 15'000; // milliseconds
// A page that fails again and again before it has said a word would go on like that. One that stands still
// counts as all of these, since the person waits meanwhile.
constexpr int kMostFailures = 3;

class CLoadErrors : public CFunctionObjectT<CLoadErrors, IDocumentEventCb, boost::function<void()>> {
public:
    using CFunctionObjectT::CFunctionObjectT;
    void OnTitleChanged(const wchar_t*) override {}
    void OnLoadError(const char*) override { _Call(); }
    void OnLoadFinished() override {}
};

// The view shows the editor's own page and nothing else.
class HtmlUriFilterCallback : public CBaseMiniComImplT<HtmlUriFilterCallback, IBrowseNavigateFilter> {
public:
    void HandleJumpTo(const char* url, bool* cancel) override {
        const std::string_view address = url;
        *cancel = !(address.starts_with('/') && address.ends_with("edit.html"));
    }
    void HandlePopup(const char*, bool* cancel) override { *cancel = true; }
};

} // namespace

void CEditorPage::Attach() {
    m_view.SetBrowseNavigateFilter(new HtmlUriFilterCallback);
    m_view.SetDocumentEventCallback(
        new CLoadErrors(m_life.Guard(boost::function<void()>([this] { __Revive(1); }))));
    m_watch.SetCallback([this] { __Revive(kMostFailures); });
}

void CEditorPage::Show(const std::string& html, const std::wstring& address) {
    m_html = html;
    m_address = address;
    m_lastBody.reset();
    m_failures = 0;
    __Load();
}

void CEditorPage::__Load() {
    m_view.ShowHtml(m_html, m_address);
    if (m_lastBody)
        m_view.Call("qzt_editor_restore", *m_lastBody);
    if (!m_cloudFiles.empty())
        SetCloudFileList(m_cloudFiles);
    for (std::size_t i = 0; i < m_waiting.size(); ++i)
        __Ask();
    __Watch();
}

void CEditorPage::__Revive(int failures) {
    if (m_closed)
        return;
    m_failures += failures;
    if (!__IsHopeless())
        return __Load();
    for (const ContentCallback& callback : std::exchange(m_waiting, {}))
        callback({});
}

void CEditorPage::SetCloudFileList(const std::string& list) {
    m_cloudFiles = list;
    m_view.Call("qzt_cloudfile.setfloudFile", list);
}

void CEditorPage::GetContent(const ContentCallback& callback) {
    if (m_closed)
        return;
    m_waiting.push_back(callback);
    __Ask();
    if (m_waiting.size() == 1)
        __Watch();
}

void CEditorPage::__Ask() {
    m_view.Call("qzt_email_editor_get_content");
}

bool CEditorPage::__IsHopeless() const {
    return m_address.empty() || m_failures > kMostFailures;
}

void CEditorPage::__Watch() {
    if (m_waiting.empty())
        m_watch.StopDelayPost();
    else
        m_watch.StartDelayPost(__IsHopeless() ? 0 : kPatience);
}

void CEditorPage::OnContent(const std::string& answer) {
    m_failures = 0;
    if (m_waiting.empty())
        return;
    const ContentCallback callback = std::move(m_waiting.front());
    m_waiting.pop_front();
    __Watch();
    callback(answer);
}

void CEditorPage::OnBodyChanged(const std::string& body) {
    m_failures = 0;
    m_lastBody = body;
}

void CEditorPage::Close() {
    m_closed = true;
    m_waiting.clear();
    __Watch();
}

} // namespace Varnu::UI
