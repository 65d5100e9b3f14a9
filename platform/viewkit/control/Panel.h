#pragma once

#include "platform/viewkit/Controls.h"
#include "platform/viewkit/control/Control.h"
#include "platform/viewkit/layout/Arrange.h"

namespace Viewkit {

// A control that holds others and places them.
class Panel : public Control, public ZQ::UI::IContainerAction, public ZQ::UI::IBackgroundColorAction {
public:
    Panel();
    ~Panel() override;

    bool SetAttribute(const QString& name, const QString& value) override;
    bool AddElement(Control* child) override;
    std::vector<Control*> Children() const override;
    void* GetAction(const char* name) override;

    void AddChild(ZQ::UI::IUIObject* child) override;
    void RemoveChild(ZQ::UI::IUIObject* child) override;
    ZQ::UI::IUIObject* GetChildAt(int index) override;
    int GetChildCount() override { return static_cast<int>(m_children.size()); }
    void SetBackgroundColor(unsigned int color) override;

    bool HasOwnStop() const { return m_hasOwnStop; } // of the Tab key, for its part of a group

protected:
    explicit Panel(PanelWidget* area) : Control(area) {}
    PanelWidget* Area() const { return static_cast<PanelWidget*>(Widget()); }

private:
    void Rearrange();

    std::vector<CMiniComPointerT<Control>> m_children;
    bool m_hasOwnStop = false;
};

// The Tab key goes from the one to what is in the other.
void PutBehind(QWidget* previous, QWidget* added);

} // namespace Viewkit
