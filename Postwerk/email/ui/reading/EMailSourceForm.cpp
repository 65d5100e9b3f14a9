/*
 * Shows a mail's raw source in a window of its own and lets the person save it as a file. The
 * window listens for the answer before the mail is requested, so that no answer comes too early to
 * be heard. When one arrives for its folder and uid, it is shown as text, while the unchanged
 * bytes are kept apart for saving. Until then a progress indicator runs and saving is disabled.
 */
#include "Postwerk/email/ui/reading/EMailSourceForm.h"

#include "DllUIWrapper/controls/RichEditView.h"
#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/dlg/FileDialogs.h"
#include "DllUIWrapper/dlg/MessageBoxDialog.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/file/SafeFileHelper.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/BaseAppXmlForm.h"
#include "Postwerk/email/sync/connection/EMailLogic.h"
#include "Postwerk/notify/EMailUINotifyManager.h"

namespace Varnu::PluginNS {
namespace {

// The window would stand still over a line without end.
std::wstring WithShortLines(std::wstring_view text) {
    // Longer lines are cut, with a line end put after each cut: 25,000 characters without a line
    // end become pieces of 10,000, 10,000 and 5,000 with two line ends added.
    constexpr std::size_t kLongest = 10'000;
    std::wstring lines;
    while (!text.empty()) {
        // The length counts the line end itself. Without one, the minimum turns npos into the last
        // index, so the whole rest of the text is the line.
        const std::size_t length = std::min(text.find(L'\n'), text.size() - 1) + 1;
        const std::wstring_view line = text.substr(0, std::min(length, kLongest));
        lines.append(line).append(line.size() < length ? L"\n" : L"");
        text.remove_prefix(line.size());
    }
    return lines;
}

class CEMailSourceForm : public UI::CBaseAppXmlFormT<CEMailSourceForm> {
public:
    using source_t = boost::shared_ptr<std::string>;

    // Folder 0 takes the answer for any folder.
    CEMailSourceForm(const boost::shared_ptr<CEMailContext>& context, int folderId, unsigned int uid)
        : CBaseAppXmlFormT("email/source_form.xml", context)
        , m_folderId(folderId)
        , m_uid(uid) {}

    void BuildUI() override {
        CBaseAppXmlFormT::BuildUI();
        m_view.Attach(FindControl("source_view"));
        m_view.SetReadOnly(true);
        if (auto* const caption = FindControl("caption_tex"))
            SetWindowsText(caption->GetText(), true);
        m_progress.Attach(FindControl("login_progress"));
        m_progress.SetVisible(1);
        m_progress.Start();
        m_saveAs.Attach(FindControl("save_as"));
        m_saveAs.SetEnabled(false);
        m_saveAs.SetOnClick([this] { __OnBtnSaveAs(); });
        m_arrived = GetContext()->UINotifyManager()->onGetEMailRawSource.Add(
            [this](int folderId, unsigned int uid, const source_t& source) {
                __OnGetEMailRawSource(folderId, uid, source);
            });
    }

private:
    void __OnGetEMailRawSource(int folderId, unsigned int uid, const source_t& source) {
        // A window for folder 5 and uid 12 passes over an answer for folder 6 and uid 12; one for
        // folder 0 takes it. The uid must match in both cases.
        if ((m_folderId != 0 && folderId != m_folderId) || uid != m_uid)
            return;
        m_progress.Stop();
        m_progress.SetVisible(0);
        // A null source means failure: the reason takes the place of the text, and saving stays
        // disabled.
        if (!source)
            return m_view.SetText(LangUtils::GetMText(
                uid == 0 ? "The server doesn't have this mail yet. Please try again in a minute."
                         : "The server doesn't hand over this mail."));
        m_source = source;
        m_view.SetText(WithShortLines(CCodecConvertHelper::Utf8ToUnicode(*source)));
        m_saveAs.SetEnabled(true);
    }

    // The bytes as they came: the shown text has lost line ends and what is not UTF-8.
    void __OnBtnSaveAs() {
        // The callback holds the source itself and not the window, so it doesn't need the window
        // to be there still when a path is chosen.
        UI::Dlg::CSaveFileDialog::Open(
            this, L"Save As", L"eml|*.eml", [source = m_source](bool chosen, const std::wstring& path) {
                if (!chosen)
                    return;
                if (!CSafeFileHelper::SaveAs(CCodecConvertHelper::UnicodeToUtf8(path), *source))
                    UI::IMessageBoxAction::ShowMessage(LangUtils::GetMText("The mail could not be saved."));
            });
    }

    const int m_folderId;
    const unsigned int m_uid;
    // Never null, since a null answer returns before it would be assigned.
    source_t m_source = boost::make_shared<std::string>();
    UI::CRichEditView m_view;
    UI::CIndicatorViewWrapper m_progress;
    UI::CButton m_saveAs;
    UI::CTypedNotifyWrapper m_arrived;
};

} // namespace

void RequestAndDisplayEMailSource(const boost::shared_ptr<CEMailContext>& context, int folderId,
                                  unsigned int uid) {
    const auto services = context ? context->AppRes() : nullptr;
    if (!services)
        return;
    const auto form = boost::make_shared<CEMailSourceForm>(context, folderId, uid);
    form->BuildUI();
    form->Show();
    services->EMailLogic()->GetRawEMail(folderId, uid);
}

} // namespace Varnu::PluginNS
