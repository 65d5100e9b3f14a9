/*
 * Shows short tips as a stack of windows with a queue behind it. ShowMessage queues an item, and
 * __Schedule opens windows for queued items while there is room. A window closes itself after its
 * time; its destruction calls RemoveForm, which frees the place and posts another __Schedule for
 * those that wait.
 */
#include "Postwerk/desktop/traymessage/TraySmallTips.h"

#include "DllUIWrapper/form/FormScreenUtils.h"

#include <boost/make_shared.hpp>

namespace Varnu::UI {
namespace {

constexpr std::size_t kLimit = 4;

class CSmallTipsFormItem : public ITraySmallPopupItem {
public:
    explicit CSmallTipsFormItem(const std::wstring& message) : m_message(message) {}
    std::wstring GetMessage() override { return m_message; }
    int GetDuration() override { return 5000; }

private:
    const std::wstring m_message;
};

} // namespace

void CTraySmallTipsForm::BuildUI() {
    CXmlForm::BuildUI();
    TopMost();
    SetNoTaskBar(true);
    DisableActivate();
    m_message.Attach(FindControl("msg"));
    m_icon.Attach(FindControl("icon"));
}

void CTraySmallTipsForm::SetParam(const boost::shared_ptr<ITraySmallPopupItem>& item) {
    if (const std::wstring message = item->GetMessage(); !message.empty())
        m_message.SetText(message);
    // Without a positive duration no timer starts, and the tip holds its place until something
    // else closes it.
    if (item->GetDuration() <= 0)
        return;
    m_closing.SetCallback([this] { Close(); });
    m_closing.StartDelayPost(item->GetDuration());
}

void CTraySmallTipsForm::_OnFormDestroy() {
    CXmlForm::_OnFormDestroy();
    // The manager keeps bare pointers, so a form has to leave its list before it is gone.
    CTraySmallTipsManager::GetInstance()->RemoveForm(this);
}

void CTraySmallTipsManager::ShowMessage(const std::wstring& text) {
    m_waiting.push_back(boost::make_shared<CSmallTipsFormItem>(text));
    __Schedule();
}

void CTraySmallTipsManager::RemoveForm(CTraySmallTipsForm* form) {
    std::erase(m_visible, form);
    // Not at once: the program may be closing all its windows.
    UILoop::Post([this] { __Schedule(); });
}

void CTraySmallTipsManager::__Schedule() {
    while (!m_waiting.empty() && m_visible.size() < kLimit) {
        const auto item = m_waiting.front();
        m_waiting.pop_front();
        auto* const form = new CTraySmallTipsForm; // it belongs to its window
        form->BuildUI();
        form->SetParam(item);
        form->ShowNoActive();
        form->SetWindowsText(item->GetMessage(), true);
        m_visible.push_back(form);
    }
    // Needed even when no tip was added, to fill the gap that a closed one left.
    __ArrangeFormList();
}

// From the lower right corner upwards.
void CTraySmallTipsManager::__ArrangeFormList() {
    const ZQ::Types::ZQRect area = CFormScreenUtils::GetWorkspaceRect();
    int y = area.y + area.height;
    for (CTraySmallTipsForm* const form : m_visible) {
        const ZQ::Types::ZQRect rect = form->GetWindowRect();
        // Subtracted before the move, as y is the upper edge: above a bottom of 1000, tips 80 high
        // go to 920 and 840.
        y -= rect.height;
        form->MoveTo(area.x + area.width - rect.width, y);
    }
}

} // namespace Varnu::UI
