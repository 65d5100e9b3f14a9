#include "platform/viewkit/Controls.h"
#include "platform/viewkit/control/Icon.h"
#include "platform/viewkit/control/ShortenedMark.h"
#include "platform/viewkit/layout/ElementRegistry.h"
#include "platform/viewkit/look/Resources.h"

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
        else if (name == "image")
            return SetIcon(DrawableOf(value).Get()), m_icon.Get();
        else if (name == "passive")
            Box().setAttribute(Qt::WA_TransparentForMouseEvents, value == "yes");
        else
            return Control::SetAttribute(name, value);
        return true;
    }

    void* GetAction(const char* name) override {
        return std::strcmp(name, "ICheckableAction") == 0 ? static_cast<ZQ::UI::ICheckableAction*>(this)
                                                          : nullptr;
    }

    void OnMouse(MouseAction& action) override {
        if (action.kind == MouseAction::RightClick)
            Control::OnMouse(action);
        else
            action.taken = true;
    }
    void OnLookChanged() override { ShowIcon(Box(), m_icon.Get()); }

    void SetChecked(bool checked) override { Box().setChecked(checked); }
    bool IsChecked() override { return Box().isChecked(); }
    void SetToolTip(const wchar_t* text) override { Control::SetToolTip(text); }
    void SetIcon(ZQ::UI::INativeDrawable* icon) override {
        m_icon = icon;
        OnLookChanged();
    }
    void SetListener(ZQ::UI::IOnCheckedChangeListener* listener) override { m_listener = listener; }

private:
    void ShowText(const QString& text) override { Box().setText(QString(text).replace('&', "&&")); }
    QCheckBox& Box() const { return *static_cast<QCheckBox*>(Widget()); }

    CMiniComPointerT<ZQ::UI::IOnCheckedChangeListener> m_listener;
    CMiniComPointerT<ZQ::UI::INativeDrawable> m_icon;
};

const Element<Check> check("check");

} // namespace
} // namespace Viewkit
