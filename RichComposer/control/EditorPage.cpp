#include "RichComposer/control/EditorPage.h"

#include "RichComposer/control/RichComposerView.h"

namespace Varnu::UI {
namespace {

constexpr int kPatience = 15'000; // milliseconds
// A page that fails again and again before it has said a word would go on like that.
constexpr int kMostFailures = 3;
// By the rules of old browsers, a quoted mail's tables wouldn't have the colour that the reading pane shows.
// By the newest, the engine leaves line ends behind when it deletes.
constexpr char kDoctype[] = R"(<!DOCTYPE html PUBLIC "-//W3C//DTD XHTML 1.0 Transitional//EN" "">)";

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
        new CLoadErrors(m_life.Guard(boost::function<void()>([this] { __Revive(); }))));
    m_watch.SetCallback([this] { __GiveUp(); });
}

void CEditorPage::Show(const std::string& html, const std::wstring& address) {
    m_html = kDoctype + html;
    m_address = address;
    m_lastBody.reset();
    m_failures = 0;
    __Load();
}

void CEditorPage::__Load() {
    m_view.ShowHtml(m_html, m_address);
    if (m_lastBody) {
        m_view.Call("qzt_editor_restore", *m_lastBody);
        m_view.Call("qzt_editor_restore_caret", m_caret);
    }
    if (!m_cloudFiles.empty())
        SetCloudFileList(m_cloudFiles);
}

void CEditorPage::__Revive() {
    if (m_closed)
        return;
    if (++m_failures <= kMostFailures)
        __Load();
    __GiveUp();
}

void CEditorPage::__GiveUp() {
    for (const question_t& question : std::exchange(m_waiting, {}))
        question.callback({});
}

void CEditorPage::SetCloudFileList(const std::string& list) {
    m_cloudFiles = list;
    m_view.Call("qzt_cloudfile.setfloudFile", list);
}

void CEditorPage::GetContent(const ContentCallback& callback) {
    if (m_closed)
        return;
    m_waiting.push_back({++m_lastQuestion, callback});
    m_view.CallJS("qzt_email_editor_get_content(" + std::to_string(m_lastQuestion) +
                  (m_asksForSeen ? ", true);" : ");"));
    if (m_waiting.size() == 1)
        __Watch();
}

void CEditorPage::__Watch() {
    const bool isHopeless = m_address.empty() || m_failures > kMostFailures;
    if (m_waiting.empty())
        m_watch.StopDelayPost();
    else
        m_watch.StartDelayPost(isHopeless ? 0 : kPatience);
}

// An answer that nobody waits for any more may be older than the next question.
void CEditorPage::OnContent(const std::string& answer) {
    m_failures = 0;
    const auto question = std::ranges::find(m_waiting, std::atoi(answer.c_str()), &question_t::number);
    if (question == m_waiting.end())
        return;
    const ContentCallback callback = std::move(question->callback);
    m_waiting.erase(question);
    __Watch();
    callback(answer.substr(std::min(answer.find(' '), answer.size())));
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
