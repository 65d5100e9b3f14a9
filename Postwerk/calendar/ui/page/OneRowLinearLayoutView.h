#pragma once

#include "DllUIWrapper/controls/table/ControlCell.h"
#include "Postwerk/calendar/ui/page/CalendarWeekTaskLayout.h"
#include "Postwerk/calendar/ui/page/MeetingControls.h"

#include <list>

namespace Varnu::PluginNS {

// The bar of one occurrence in a week, from that local day on.
class COneTaskViewWrapper : public UI::CBaseControlSelfFreeCellT<COneTaskViewWrapper>,
                            public CBaseContextObject {
public:
    COneTaskViewWrapper(const boost::shared_ptr<CEMailContext>& context, const task_ptr& task, int firstDay)
        : CBaseContextObject(context)
        , m_task(task)
        , m_firstDay(firstDay) {}

    void OnAttach();
    void SetSelectId(const task_selection_t& selection);

private:
    void __Select() const;

    const task_ptr m_task;
    const int m_firstDay;
    UI::CButton m_bar;
    CMeetingLine m_line;
};

// One lane of a week: bars and the gaps between them, each as wide as its days. UI thread.
class COneRowLinearLayoutView : public UI::CBaseContainerControlT<COneRowLinearLayoutView>,
                                public CBaseContextObject {
public:
    using CBaseContextObject::CBaseContextObject;
    static int GetHeight();

    void Init();
    void Set(const lane_t& items, int sunday, const task_selection_t& selection);
    void SetSelectId(const task_selection_t& selection);

private:
    ZQ::UI::IUIObject* __Add(const char* layout, int days);

    CMiniComPointerT<ZQ::UI::IUIObject> m_view;
    std::list<COneTaskViewWrapper> m_bars;
};

} // namespace Varnu::PluginNS
