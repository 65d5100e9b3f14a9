/*
 * Edits text of several lines and decides in one place what the Return key does. The text field
 * leaves Return alone, so that OnKeyDown can insert the line or tell the callback, depending on
 * two settings, one for Return with Ctrl and one for Return without. Other keys are the field's
 * own business. The text lives in the field alone, so reading it back includes what was typed.
 */
#include "platform/viewkit/Controls.h"
#include "platform/viewkit/control/HintedField.h"
#include "platform/viewkit/control/Line.h"
#include "platform/viewkit/layout/ElementRegistry.h"
#include "platform/viewkit/layout/LayoutFile.h"

#include <QKeyEvent>
#include <QPlainTextEdit>

#include <cstring>

namespace Viewkit {
namespace {

class TextField : public HintedField<QPlainTextEdit> {
    void keyPressEvent(QKeyEvent* event) override {
        if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
            event->ignore(); // the control makes the new lines
        else
            QPlainTextEdit::keyPressEvent(event);
    }
};

// Text of several lines. Return makes a new line only where the editor wants it; else it is reported, and the
// window hears of it too.
class RichEdit : public Control, public ZQ::UI::IUIRichEditAction {
public:
    // Tab moves on to the next control and puts no tab character into the text.
    RichEdit() : Control(new TextField) { Field().setTabChangesFocus(true); }

    bool SetAttribute(const QString& name, const QString& value) override {
        if (name != "hint")
            return Control::SetAttribute(name, value);
        Field().setPlaceholderText(TextOfId(value));
        SetSpokenName(NameFrom::Hint, TextOfId(value));
        return true;
    }

    void* GetAction(const char* name) override {
        return std::strcmp(name, "IUIRichEditAction") == 0 ? static_cast<ZQ::UI::IUIRichEditAction*>(this)
                                                           : nullptr;
    }

    bool OnKeyDown(int key, bool ctrl) override {
        if (key != ZQ::Types::KeyReturn)
            return false;
        // Each setting covers its own combination only: with just m_wantReturn off, Ctrl and
        // Return still make a new line.
        if (ctrl ? m_wantCtrlReturn : m_wantReturn) {
            // Qt's read-only mode stops the person's typing but not insertPlainText, so it has to
            // be checked here. The key counts as taken either way.
            if (!Field().isReadOnly())
                Field().insertPlainText("\n");
            return true;
        }
        // The copy lets the callback call SetCallback without ending the object that is being
        // called.
        if (const auto callback = m_callback)
            Call([&] { callback->OnReturnKey(ctrl); });
        return false;
    }
    void OnMouse(MouseAction& action) override {
        Control::OnMouse(action);
        action.taken = true; // it uses the click, or shows its own menu
    }

    void SetCallback(ZQ::UI::IUIRichEditCallback* callback) override { m_callback = callback; }
    void SetWantReturn(bool want) override { m_wantReturn = want; }
    bool GetWantReturn() override { return m_wantReturn; }
    void SetWantCtrlReturn(bool want) override { m_wantCtrlReturn = want; }
    bool GetWantCtrlReturn() override { return m_wantCtrlReturn; }
    void SetReadOnly(bool readOnly) override { Field().setReadOnly(readOnly); }

private:
    void ShowText(const QString& text) override {
        Field().setWordWrapMode(QTextOption::WrapAnywhere); // for the text that goes, too
        Field().setPlainText(text);
        // The mode depends on the new text, so it is set only once the old text is gone.
        Field().setWordWrapMode(WrapModeOf(text));
    }
    QString ShownText() const override { return Field().toPlainText(); }
    QPlainTextEdit& Field() const { return *static_cast<QPlainTextEdit*>(Widget()); }

    CMiniComPointerT<ZQ::UI::IUIRichEditCallback> m_callback;
    bool m_wantReturn = true, m_wantCtrlReturn = true;
};

const Element<RichEdit> richEdit("richedit");

} // namespace
} // namespace Viewkit
