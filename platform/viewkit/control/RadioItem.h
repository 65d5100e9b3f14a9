#pragma once

#include "platform/viewkit/control/Panel.h"

namespace Viewkit {

class Group;

// One of several, or a tab: a mark with a text, and room for more controls behind it, such as a badge.
class RadioItem : public Panel, public ZQ::UI::ICheckableAction {
public:
    RadioItem();

    // Shows the state, without a word to anybody.
    void Show(bool checked);
    void ShareStop(); // has the group choose its stop of the Tab key
    void SetStop(bool isStop);
    bool TakeKey(int key); // an arrow picks the neighbour, Return the item itself; false for other keys

    bool SetAttribute(const QString& name, const QString& value) override;
    void* GetAction(const char* name) override;
    void OnMouse(MouseAction& action) override;
    void OnLookChanged() override;
    void SetFocus() override { m_mark->SetFocus(); }

    void SetChecked(bool checked) override;
    bool IsChecked() override;
    void SetToolTip(const wchar_t* text) override { Control::SetToolTip(text); }
    void SetIcon(ZQ::UI::INativeDrawable* icon) override;
    void SetListener(ZQ::UI::IOnCheckedChangeListener* listener) override { m_listener = listener; }

private:
    void ShowText(const QString& text) override;
    bool IsNamedByText() const override { return true; }
    QWidget* SpokenWidget() const override { return m_mark->Widget(); }
    void Pick(); // by the person
    void PickByKey();
    Group* AroundIt() const;

    CMiniComPointerT<Control> m_mark;
    CMiniComPointerT<ZQ::UI::IOnCheckedChangeListener> m_listener;
};

// A panel of which at most one radio item, at any depth, is checked. Its items are one stop of the Tab key,
// but for those in a panel that has its own.
class Group : public Panel, public ZQ::UI::IRadioGroupAction {
public:
    void* GetAction(const char* name) override;

    void CheckItem(const char* name) override;
    void CheckItem(ZQ::UI::IUIObject* item) override;
    void ClearChecked() override;
    ZQ::UI::IUIObject* GetCheckedItem() override;
    void SetListener(ZQ::UI::IItemCheckedListener* listener) override { m_listener = listener; }

    RadioItem* Beside(const RadioItem& item, bool back) const; // in sight; null at the end
    void ShareStop() const;

private:
    std::vector<RadioItem*> Items() const;

    CMiniComPointerT<ZQ::UI::IItemCheckedListener> m_listener;
};

} // namespace Viewkit
