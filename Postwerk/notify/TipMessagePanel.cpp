#include "Postwerk/notify/TipMessagePanel.h"

#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/controls/TextView.h"
#include "DllUIWrapper/platform/DelayPostProxy.h"

namespace Varnu::UI {
namespace {

constexpr int kCloseDelay = 5000;
constexpr int kDone = 100;

class CTipMessagePanel : public ITipMessagePanel {
public:
    void Attach(ZQ::UI::IUIObject* panel) override {
        m_bar.Attach(panel);
        m_progress.Attach(m_bar.FindControl("progress_bar"));
        m_text.Attach(m_bar.FindControl("app_msg"));
        m_progress.SetRange(0, kDone);
        m_hide.SetCallback([this] { m_bar.SetVisible(0); });
    }

    void ShowMessage(const std::wstring& text) override { __Show(text, false); }

    void ShowMessage(const std::wstring& text, int progress) override {
        m_progress.SetPosition(progress);
        __Show(text, true);
        if (progress == kDone && m_bar.GetControl())
            m_hide.StartDelayPost(kCloseDelay);
    }

    // This object outlives the toolkit, so it must keep nothing of it.
    void Release() override {
        m_hide.StopDelayPost();
        Attach(nullptr);
    }

private:
    void __Show(const std::wstring& text, bool withProgress) {
        m_text.SetText(text);
        m_progress.SetVisible(withProgress);
        m_bar.SetVisible(1);
    }

    CPanelView m_bar;
    CTextView m_text;
    CProgressBar m_progress;
    CDelayPostProxy m_hide;
};

} // namespace
} // namespace Varnu::UI

Varnu::UI::ITipMessagePanel* G::TipMessagePanel() {
    static Varnu::UI::CTipMessagePanel panel;
    return &panel;
}
