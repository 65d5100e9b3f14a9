#include "Postwerk/calendar/ui/compose/EMailCalendarPanel.h"

#include "DllUIWrapper/controls/ContainerControl.h"
#include "DllUIWrapper/form/XmlForm.h"
#include "Postwerk/calendar/ui/compose/EMailCalendarItemView.h"

#include <boost/make_shared.hpp>

namespace Varnu::PluginNS {
namespace {

class CEMailCalendarPanel : public IEMailCalendarPanelAction {
public:
    void Attach(UI::CXmlForm* form) override {
        m_form = form;
        m_send.Attach(form->FindControl("tb_send"));
        m_place.Attach(form->FindControl("panel_cal"));
    }

    meeting_ptr GetCalendarContent() override { return IsVisible() && m_view ? m_view->GetData() : nullptr; }

    void SetContent(const meeting_ptr& meeting) override {
        if (!m_view)
            ShowCalendarPanel(-1);
        m_view->SetData(meeting);
        m_reference = meeting;
        __NameSending();
    }

    void ShowCalendarPanel(int startTime) override {
        if (!m_view) {
            m_view = CEMailCalendarItemView::HandleView(nullptr, m_form, startTime);
            m_reference = m_view->GetData();
            m_place.AddChild(m_view->GetControl());
        }
        m_place.SetVisible(1);
    }

    bool IsCalendarModify() override {
        return m_view && !IEMailCalendarFormat::CompareCalendar(m_reference, GetCalendarContent());
    }
    void Commit() override {
        if (IsVisible() && m_view)
            m_view->Commit();
    }
    void GoToFault() override {
        if (IsVisible() && m_view)
            m_view->GoToFault();
    }
    bool IsVisible() override { return m_place.GetVisible() == 1; }
    void SetVisible(bool visible) override {
        visible ? ShowCalendarPanel(-1) : m_place.SetVisible(0);
        __NameSending();
    }

private:
    // While the panel is hidden, the mail changes no meeting.
    void __NameSending() {
        const int kind = IsVisible() ? m_reference->GetFileType() : int(draft_file_invitation);
        m_send.SetText(LangUtils::GetMText(kind == draft_file_meeting_update   ? "Send Update"
                                           : kind == draft_file_meeting_cancel ? "Send Cancellation"
                                                                               : "Send"));
    }

    UI::CXmlForm* m_form = nullptr;
    UI::CButton m_send;
    UI::CControlPanel m_place;
    CEMailCalendarItemView* m_view = nullptr; // goes with the place
    meeting_ptr m_reference;
};

} // namespace

boost::shared_ptr<IEMailCalendarPanelAction> IEMailCalendarPanelAction::CreateNew() {
    return boost::make_shared<CEMailCalendarPanel>();
}

} // namespace Varnu::PluginNS
