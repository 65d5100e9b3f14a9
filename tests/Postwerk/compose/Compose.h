/*
 * Drives a compose window in tests with focus, keys and clicks, and reads its state back through
 * scripts run in the editor's page. A script answers by a call that the constructor's callback
 * collects in m_calls; Holds sends a numbered question and waits for its answer. Write and After
 * build on Holds, so that a step is over before its result is looked at. A Compose takes the
 * newest window at the moment it is made.
 */
#pragma once

#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/file/FileContentHelper.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "Postwerk/email/page/scheme/ChromeProtocols.h"
#include "Postwerk/email/send/draft/EMailDraftManager.h"
#include "Postwerk/email/ui/editor/EMailEditorAction.h"
#include "Postwerk/email/ui/editor/window/EMailEditorForm.h"
#include "kernel/Extcore.h"
#include "platform/viewkit/Dialogs.h"
#include "platform/viewkit/Testing.h"
#include "tests/ViewkitBrowser/Pages.h"

#include <filesystem>

// The compose window that was opened last, as a person uses it. It is closed without saving at the end.
class Compose {
public:
    using Form = Varnu::PluginNS::CEMailEditorForm;
    using texts_t = std::vector<std::wstring>;

    // Before the first window.
    static void Prepare() {
        static const bool once = [] {
            Varnu::RegisterChromeProtocol();
            return GetExtcore()->LoadPlugin(
                Varnu::CGlobalPathManager::GetResFolderFile("../PlugIns/libRichComposer.dylib").c_str());
        }();
        // The result is kept for the whole process, so after a failed load every later call throws
        // here too.
        if (!once)
            throw std::runtime_error("no editor plug-in");
        // Messages left by an earlier test would otherwise turn up in what the first Press or
        // Close returns.
        ZQ::Testing::TakeMessages();
    }
    static int CountWindows() { return int(Varnu::CDllApplication::GetWindows().size()); }

    Compose() : m_form(Newest()), m_view(Action<IChromeViewAction>("editor", "IChromeViewAction")) {
        // The callback holds its own share of the list, so the list outlives this object if the
        // page calls late.
        m_view->AddJavaCallback(
            new PageCalls([calls = m_calls](const std::string& text, const ReplyPointer&) {
                calls->push_back(text);
                return false;
            }));
        ZQ::Testing::Settle();
    }
    // The comma opens the window first; the delegated constructor then finds it as the newest one.
    explicit Compose(const boost::shared_ptr<Varnu::CEMailContext>& context)
        : Compose((Varnu::PluginNS::IEMailEditorAction::CreateNewEditor(context), Opened{})) {}
    ~Compose() {
        // Close has to find the flag set. m_form keeps the form alive, so this also runs after a
        // test has closed the window itself.
        m_form.get()->*Unasked::kFlag = true;
        m_form->Close();
        ZQ::Testing::Settle();
    }

    Form* operator->() const { return m_form.get(); }
    ZQ::UI::IUIObject* operator[](const char* name) const { return m_form->FindControl(name); }
    template <class Interface>
    Interface* Action(const char* control, const char* name) const {
        return static_cast<Interface*>((*this)[control]->GetAction(name));
    }

    // Of the row "to", "cc" or "bcc".
    ZQ::UI::IUIObject* Input(const std::string& row) const { return Field(row)->FindChild("editor_text"); }
    std::vector<ZQ::UI::IUIObject*> TokenViews(const std::string& row) const {
        auto* const list = static_cast<ZQ::UI::IContainerAction*>(Field(row)->GetAction("IContainerAction"));
        std::vector<ZQ::UI::IUIObject*> tokens;
        // Leaves out the first child: a list of four children gives three tokens.
        for (int i = 1; i < list->GetChildCount(); ++i)
            tokens.push_back(list->GetChildAt(i));
        return tokens;
    }
    // A selected token gets a star in front: Ann and a selected Bob give "Ann" and "*Bob".
    texts_t Tokens(const std::string& row) const {
        texts_t titles;
        for (auto* const token : TokenViews(row))
            titles.push_back((token->IsSelected() ? L"*" : L"") +
                             std::wstring(token->FindChild("title")->GetText()));
        return titles;
    }
    void TypeInto(const std::string& row, const std::wstring& text) const {
        Input(row)->SetFocus();
        ZQ::Testing::Type(text);
        ZQ::Testing::Settle();
    }

    // Returns when the page has the words.
    void Write(const std::string& words) {
        (*this)["editor"]->SetFocus();
        // Keys go to whatever has the focus, so typing waits until the page itself reports it.
        ZQ::Testing::WaitFor([&] { return Holds("document.hasFocus()"); });
        ZQ::Testing::Type(Varnu::CCodecConvertHelper::Utf8ToUnicode(words));
        // The words stand unescaped in a single-quoted script string, so they may hold no
        // apostrophe, backslash or line break.
        ZQ::Testing::WaitFor([&] { return Holds("body.textContent.includes('" + words + "')"); });
    }
    // Whether a script expression is true in the editor's page. What was asked of the editor before is
    // answered by then.
    bool Holds(const std::string& expression) {
        // The equals sign closes the number: "test12=true" does not start with "test1=", so
        // answers are not mixed up.
        const std::string mark = "test" + std::to_string(++m_asked) + "=";
        m_view->CallJS(("callNative('" + mark + "' + Boolean(" + expression + "))").c_str());
        // A closed window ends the wait too; without an answer the result is then false.
        ZQ::Testing::WaitFor([&] { return Heard(mark) || !m_form->IsOpen(); });
        ZQ::Testing::Settle();
        return Heard(mark + "true");
    }
    bool Heard(const std::string& start) const {
        return std::ranges::any_of(*m_calls,
                                   [&](const std::string& call) { return call.starts_with(start); });
    }
    void Attach(const std::vector<std::filesystem::path>& files) const {
        texts_t paths;
        for (const auto& file : files)
            paths.push_back(Varnu::CCodecConvertHelper::Utf8ToUnicode(std::filesystem::absolute(file)));
        // The answer is laid ready before the click that asks for it.
        ZQ::Testing::AnswerFilePanel(paths);
        ZQ::Testing::Click((*this)["tb_attach"]);
        ZQ::Testing::Settle();
    }

    // Each returns when the window has done with it, and gives what it said meanwhile.
    texts_t Close() {
        return After([&] { m_form->Close(); });
    }
    texts_t Close(int answer) { return ZQ::Testing::AnswerMessageBox(answer), Close(); }
    texts_t Press(const char* button) {
        return After([&] { ZQ::Testing::Click((*this)[button]); });
    }
    void PickMore(const char* entry) const {
        ZQ::Testing::Click((*this)["tb_editor_magic_dropdown_btn"]);
        ZQ::Testing::Click(ZQ::Testing::FindInWindows(entry));
        ZQ::Testing::Settle();
    }
    texts_t After(const std::function<void()>& action) {
        action();
        // The answer to this trivial question shows that the page got through the earlier ones. A
        // closed window is not asked.
        if (m_form->IsOpen())
            Holds("true");
        return ZQ::Testing::TakeMessages();
    }

    Varnu::PluginNS::draft_ptr Stored() const { return StoredIn(m_form->GetContext()); }
    Varnu::PluginNS::draft_ptr StoredIn(const boost::shared_ptr<Varnu::CEMailContext>& context) const {
        return Varnu::PluginNS::EMailNS::CEMailDraftManager::Of(context)->GetExists(m_form->GetDraftId());
    }

private:
    // A derived class may name a protected member of its base; the pointer then works on a plain
    // Form.
    struct Unasked : Form {
        static constexpr auto kFlag = &Unasked::m_forceClose;
    };
    struct Opened {};
    explicit Compose(Opened) : Compose() {}

    static boost::shared_ptr<Form> Newest() {
        // At least one window must be open. If the last one is no compose form, the dynamic_cast
        // below throws std::bad_cast.
        auto* const owner =
            static_cast<Varnu::UI::CXmlForm*>(Varnu::CDllApplication::GetWindows().back()->GetOwner());
        return dynamic_cast<Form&>(*owner).shared_from_this();
    }
    ZQ::UI::IUIObject* Field(const std::string& row) const {
        return m_form->FindControl(row + "_list_host")->FindChild("editor_list");
    }

    // The order matters: m_view is looked up through m_form.
    const boost::shared_ptr<Form> m_form;
    IChromeViewAction* const m_view;
    const std::shared_ptr<std::vector<std::string>> m_calls = std::make_shared<std::vector<std::string>>();
    int m_asked = 0;
};

// Creates the parent folders as needed and returns the path as given, so a relative one stays
// relative.
inline std::filesystem::path MakeFile(const std::filesystem::path& path, const std::string& content) {
    std::filesystem::create_directories(std::filesystem::absolute(path).parent_path());
    Varnu::FileContentHelper::Save(std::filesystem::absolute(path).string(), content);
    return path;
}
