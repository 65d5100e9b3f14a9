#include "platform/viewkit/control/Icon.h"
#include "platform/viewkit/layout/ElementRegistry.h"
#include "platform/viewkit/look/Resources.h"

#include <QPushButton>

namespace Viewkit {
namespace {

// A click gives it no focus, so the field that was edited keeps it; the Tab key does.
class Button : public Control {
public:
    Button() : Control(new QPushButton) {
        Face().setFocusPolicy(Qt::TabFocus);
        QObject::connect(&Face(), &QPushButton::clicked, this, [this] { Fire(ZQ::UI::GuiEvent::Click); });
    }

    bool SetAttribute(const QString& name, const QString& value) override {
        if (name != "image")
            return Control::SetAttribute(name, value);
        m_icon = DrawableOf(value);
        OnLookChanged();
        return true;
    }

    // The mouse has pressed it already.
    void OnMouse(MouseAction& action) override {
        if (action.kind == MouseAction::RightClick)
            Control::OnMouse(action);
        else
            action.taken = true;
    }
    void OnLookChanged() override { ShowIcon(Face(), m_icon.Get()); }

private:
    void ShowText(const QString& text) override { Face().setText(QString(text).replace('&', "&&")); }
    QPushButton& Face() const { return *static_cast<QPushButton*>(Widget()); }

    CMiniComPointerT<ZQ::UI::INativeDrawable> m_icon;
};

const Element<Button> button("button");

} // namespace
} // namespace Viewkit
