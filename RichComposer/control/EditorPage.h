#pragma once

#include "DllUIWrapper/helper/Callback.h"
#include "DllUIWrapper/platform/DelayPostProxy.h"

#include <deque>
#include <optional>
#include <string>

namespace Varnu::UI {

class CRichComposer;

// The page in the editor's view, and the questions for its content that wait for an answer. A page whose
// process dies or stands still is loaded again with the text that it sent last. UI thread.
class CEditorPage {
public:
    // The page's JSON; the empty text when it gives none.
    using ContentCallback = boost::function<void(const std::string& answer)>;

    explicit CEditorPage(CRichComposer& view) : m_view(view) {}

    void Attach();
    void Show(const std::string& html, const std::wstring& address);
    void SetCloudFileList(const std::string& list);
    void GetContent(const ContentCallback& callback);
    const std::optional<std::string>& GetLastBody() const { return m_lastBody; }
    // Whoever waits gets no answer.
    void Close();
    bool IsClosed() const { return m_closed; }

    // What the page sends.
    void OnContent(const std::string& answer);
    void OnBodyChanged(const std::string& body);

private:
    void __Load();
    void __Revive(int failures);
    bool __IsHopeless() const;
    void __Ask();
    void __Watch();

    CRichComposer& m_view;
    std::string m_html, m_cloudFiles;
    std::wstring m_address;
    std::optional<std::string> m_lastBody;
    std::deque<ContentCallback> m_waiting;
    CDelayPostProxy m_watch;
    int m_failures = 0; // since the page's last word
    bool m_closed = false;
    CLifeToken m_life;
};

} // namespace Varnu::UI
