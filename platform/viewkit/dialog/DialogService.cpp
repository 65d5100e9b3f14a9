/*
 * Turns calls of the native dialog interface into Qt windows. The file, font and colour panels
 * open without blocking and answer later through the caller's callback, while MessageBox blocks
 * and returns its answer. Message boxes and file panels take a prepared answer from Answers first,
 * if one waits. The font and colour panels share Show, which ties their lifetime and their answer
 * to the closing of the panel.
 */
#include "platform/viewkit/Dialogs.h"
#include "platform/viewkit/app/Application.h"
#include "platform/viewkit/app/Barrier.h"
#include "platform/viewkit/app/Registry.h"
#include "platform/viewkit/app/Text.h"
#include "platform/viewkit/dialog/Answers.h"
#include "platform/viewkit/dialog/FilePanel.h"
#include "platform/viewkit/dialog/MessageBox.h"
#include "platform/viewkit/exchange/SharedFiles.h"
#include "platform/viewkit/window/KeyboardHeir.h"
#include "platform/viewkit/window/Window.h"

#include <QApplication>
#include <QColorDialog>
#include <QFontDialog>

namespace Viewkit {
namespace {

using namespace ZQ::UI;

// A dialog without an owner belongs to the window in front: a popover that opened it stays.
QWidget* Owner(INativeWindow* window) {
    // The cast is unchecked, so an INativeWindow given here must be a Window. One that has no
    // widget is treated like a missing owner.
    QWidget* const widget = window ? static_cast<Window*>(window)->Widget() : nullptr;
    return widget ? widget : WindowInFront();
}

class DialogService : public INativeDialogService {
public:
    void OpenFile(INativeWindow* owner, INativeFileDialogCallback* callback, const wchar_t* title,
                  const wchar_t* name, const wchar_t* folder, const wchar_t* button, const wchar_t* filter,
                  bool multiple) override {
        ShowFilePanel(multiple ? FilePanel::OpenSeveral : FilePanel::Open, Owner(owner),
                      {FromWide(title), FromWide(name), FromWide(folder), FromWide(button), FromWide(filter)},
                      callback);
    }

    void SaveFile(INativeWindow* owner, INativeFileDialogCallback* callback, const wchar_t* title,
                  const wchar_t* name, const wchar_t* folder, const wchar_t* button,
                  const wchar_t* filter) override {
        const QString proposed = FromWide(name); // by a mail or a site, perhaps
        // An empty proposal bypasses SafeFileName and stays empty, so that the panel opens with no
        // name filled in.
        ShowFilePanel(FilePanel::Save, Owner(owner),
                      {FromWide(title), proposed.isEmpty() ? proposed : SafeFileName(proposed),
                       FromWide(folder), FromWide(button), FromWide(filter)},
                      callback);
    }

    void SelectFolder(INativeWindow* owner, const wchar_t* prompt,
                      INativeFileDialogCallback* callback) override {
        // The prompt becomes the title. With the other texts empty, the panel starts in the folder
        // used last and labels its button "Choose".
        ShowFilePanel(FilePanel::Folder, Owner(owner), {FromWide(prompt), {}, {}, {}, {}}, callback);
    }

    int MessageBox(INativeWindow* owner, const wchar_t* text, const wchar_t* caption, int buttons, int, int,
                   int) override {
        // Without Qt nobody can be asked, so a lone OK is taken as pressed and every other set of
        // buttons gives Cancel, even Yes, No and Cancel. This comes before Answers: the text isn't
        // recorded and a prepared answer stays in its queue.
        if (!Application::Get().HasQt())
            return buttons == ButtonsOK ? AnswerOK : AnswerCancel;
        Answers::Said(FromWide(text).toStdWString());
        // The text is recorded before this, so it is noted whoever answers. A prepared answer is
        // returned as it is, without a check that the box has such a button.
        if (const auto answer = Answers::NextMessageBox())
            return *answer;
        return AskPerson(Owner(owner), FromWide(text), FromWide(caption), buttons);
    }

    void Toast(const wchar_t* text) override {
        if (!Application::Get().HasQt())
            return;
        Answers::Said(FromWide(text).toStdWString());
        ShowToast(FromWide(text));
    }

    void SelectFont(INativeWindow* owner, const wchar_t* family, int size,
                    INativeFontPanelCallback* callback) override {
        QFont font(FromWide(family));
        // QFont refuses pixel sizes of zero or less, so 0 or -12 becomes 1.
        font.setPixelSize(std::max(size, 1));
        auto* const panel = new QFontDialog(font, Owner(owner));
        // SelectFont returns while the panel is still open. The lambda therefore carries a counted
        // pointer to the callback until the answer comes.
        const CMiniComPointerT<INativeFontPanelCallback> held(callback);
        Show(panel, [panel, held](bool chosen) {
            const QFont font = panel->currentFont();
            // A cancelled panel reports too, with false and the font that was current. QFontInfo
            // gives the pixel size in use even if the font was set in points, where pixelSize()
            // would be -1.
            if (held)
                held->OnFontSelected(chosen, font.family().toStdWString().c_str(),
                                     QFontInfo(font).pixelSize());
        });
    }

    void SelectColor(INativeWindow* owner, ZQ::Types::ZQColor color,
                     INativeColorPanelCallback* callback) override {
        auto* const panel = new QColorDialog(QColor(color.red, color.green, color.blue), Owner(owner));
        const CMiniComPointerT<INativeColorPanelCallback> held(callback);
        Show(panel, [panel, held](bool chosen) {
            const QColor picked = panel->currentColor();
            // QColor gives its parts as ints from 0 to 255, so the cast to a byte loses nothing.
            const auto part = [](int value) { return static_cast<std::uint8_t>(value); };
            if (held)
                held->OnColorSelected(chosen,
                                      {part(picked.red()), part(picked.green()), part(picked.blue())});
        });
    }

private:
    template <class Answer>
    static void Show(QDialog* panel, Answer answer) {
        // Closing deletes the panel through the event loop, not on the spot, so `answer` can still
        // read the font or colour from it.
        panel->setAttribute(Qt::WA_DeleteOnClose);
        // The connection keeps its own copy of `answer`, because Show has returned long before the
        // person decides.
        QObject::connect(panel, &QDialog::finished, [answer](int result) {
            Guarded("panel", [&] { answer(result == QDialog::Accepted); });
        });
        // Unlike exec(), open() returns at once and starts no event loop of its own.
        panel->open();
    }
};

const ProvidesService<INativeDialogService, DialogService> provider;

} // namespace
} // namespace Viewkit
