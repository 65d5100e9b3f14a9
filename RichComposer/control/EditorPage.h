#pragma once

#include "DllUIWrapper/helper/Callback.h"
#include "DllUIWrapper/platform/DelayPostProxy.h"

#include <deque>
#include <optional>
#include <string>

namespace Varnu::UI {

class CRichComposer;

// The page in the editor's view, and the questions for its content that wait for an answer. A page whose
// process dies is loaded again with the text that it sent last, which may lack the last words. So it is the
// answer to no question that was open then. One that stands still may be busy with a large text: it is left
// alone. UI thread.
class CEditorPage {
public:
    // The page's JSON; the empty text when it gives none.
    using ContentCallback = boost::function<void(const std::string& answer)>;

    explicit CEditorPage(CRichComposer& view) : m_view(view) {}

    void Attach();
    void Show(const std::string& html, const std::wstring& address);
    void SetCloudFileList(const std::string& list);
    void AskForSeenHtml(bool asks) { m_asksForSeen = asks; }
    void GetContent(const ContentCallback& callback);
    const std::optional<std::string>& GetLastBody() const { return m_lastBody; }
    // Whoever waits gets no answer.
    void Close();
    bool IsClosed() const { return m_closed; }

    // What the page sends.
    void OnContent(const std::string& answer); // the question's number, a blank and the JSON
    void OnBodyChanged(const std::string& body);
    void OnCaretMoved(const std::string& place) { m_caret = place; }

private:
    struct question_t {
        int number;
        ContentCallback callback;
    };

    void __Load();
    void __Revive();
    void __GiveUp();
    void __Watch();

    CRichComposer& m_view;
    std::string m_html, m_cloudFiles, m_caret;
    std::wstring m_address;
    std::optional<std::string> m_lastBody;
    std::deque<question_t> m_waiting;
    int m_lastQuestion = 0;
    CDelayPostProxy m_watch;
    int m_failures = 0; // since the page's last word
    bool m_closed = false, m_asksForSeen = false;
    CLifeToken m_life;
};

} // namespace Varnu::UI
