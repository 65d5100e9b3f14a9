#include "platform/viewkit/Controls.h"
#include "platform/viewkit/control/ShortenedMark.h"
#include "platform/viewkit/input/Input.h"
#include "platform/viewkit/layout/ElementRegistry.h"

#include <cstring>

namespace Viewkit {
namespace {

// Reports only what the person does. A passive one shows a state and lets the mouse through to what it lies
// on.
class Check : public Control, public ZQ::UI::ICheckableAction {
public:
    Check() : Control(new CheckMark) {
        Box().setFocusPolicy(Qt::TabFocus);
        Box().setSizePolicy(QSizePolicy::Maximum, QSizePolicy::Fixed); // where it takes clicks, and no more
        QObject::connect(&Box(), &QCheckBox::toggled, this, &Control::SetSelected); // for the style
        QObject::connect(&Box(), &QCheckBox::clicked, this, [this](bool checked) {
            if (const auto listener = m_listener)
                Call([&] { listener->OnCheckedChanged(this, checked); });
            Fire(ZQ::UI::GuiEvent::Click);
        });
    }

    bool SetAttribute(const QString& name, const QString& value) override {
        if (name == "checked")
            Box().setChecked(value == "yes");
        else
            return Box().picture.SetAttribute(name, value) || Control::SetAttribute(name, value);
        return true;
    }

    void* GetAction(const char* name) override {
        return std::strcmp(name, "ICheckableAction") == 0 ? static_cast<ZQ::UI::ICheckableAction*>(this)
                                                          : nullptr;
    }

    // One that unfolds a list is no choice, which the window's own button for this key would confirm.
    bool OnKeyDown(int key, bool ctrl) override {
        const bool unfolds = key == ZQ::Types::KeyReturn && !ctrl && std::strcmp(GetStyle(), "fold") == 0;
        if (unfolds && !LastInput().held)
            Box().click();
        return unfolds;
    }
    void OnMouse(MouseAction& action) override {
        if (action.kind == MouseAction::RightClick)
            Control::OnMouse(action);
        else
            action.taken = true;
    }
    void OnLookChanged() override { Box().Changed(); }

    void SetChecked(bool checked) override { Box().setChecked(checked); }
    bool IsChecked() override { return Box().isChecked(); }
    void SetToolTip(const wchar_t* text) override { Control::SetToolTip(text); }
    void SetIcon(ZQ::UI::INativeDrawable* icon) override {
        Box().picture.picture = icon;
        OnLookChanged();
    }
    void SetListener(ZQ::UI::IOnCheckedChangeListener* listener) override { m_listener = listener; }

private:
    void ShowText(const QString& text) override { Box().ShowText(text); }
    bool IsNamedByText() const override { return true; }
    CheckMark& Box() const { return *static_cast<CheckMark*>(Widget()); }

    CMiniComPointerT<ZQ::UI::IOnCheckedChangeListener> m_listener;
};

const Element<Check> check("check");

} // namespace
} // namespace Viewkit
