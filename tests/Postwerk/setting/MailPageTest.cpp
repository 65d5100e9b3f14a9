/*
 * Drives the e-mail page of the settings window, with its signature editor, and checks what
 * reaches emailconfig.xml and a sent mail. MailPage talks to the editor by script: an expression
 * is polled inside the page, which calls back into the test, and the answer lands in a shared
 * list. The tests leave the window in different ways, switch accounts while changes are pending,
 * and compare the stored file before and after.
 */
#include "DllUIWrapper/helper/cipher/Base64.h"
#include "Postwerk/config/EMailSettingManager.h"
#include "Postwerk/context/ContextManager.h"
#include "tests/Postwerk/send/Sender.h"
#include "tests/Postwerk/setting/Windows.h"
#include "tests/Postwerk/support/StoreAccount.h"

using namespace Varnu;
using namespace Varnu::UI;
using namespace ZQ::Testing;
using namespace testing;

namespace {

// With the editor of the signature.
class MailPage : public Settings {
public:
    MailPage() : Settings(setting_page_email) {
        // The callback owns a share of the list, so an answer that comes late still finds a live
        // vector.
        m_view->AddJavaCallback(
            new PageCalls([answers = m_answers](const std::string& text, const ReplyPointer&) {
                answers->push_back(text);
                return false;
            }));
    }

    // Waits until a script expression is true in the editor's page.
    bool Shows(const std::string& expression) const {
        // Answers to an earlier question must go first, or an old "seen=" would satisfy this wait
        // at once.
        m_answers->clear();
        // The page tries the expression again after 20 ms as long as it is falsy. Any truthy value
        // will do, so a width works as well as a comparison.
        m_view->CallJS(
            ("(function look() { " + expression + " ? callNative('seen=') : setTimeout(look, 20); })()")
                .c_str());
        return WaitFor([&] { return std::ranges::count(*m_answers, "seen=") > 0; });
    }
    // Types words at the editor's cursor and waits until the page holds them. Keys go where the
    // focus is, so the page itself must report the focus before typing starts. The words end up in
    // a script string between single quotes and so must not contain a quote or a backslash. An
    // empty string just moves the focus, since includes('') is true.
    void Write(const std::string& words) const {
        EXPECT_TRUE(Shows("true"));
        Get()->Show();
        (*this)["editor"]->SetFocus();
        EXPECT_TRUE(Shows("document.hasFocus()"));
        Type(CCodecConvertHelper::Utf8ToUnicode(words));
        EXPECT_TRUE(Shows("body.textContent.includes('" + words + "')"));
    }

private:
    IChromeViewAction* const m_view =
        static_cast<IChromeViewAction*>((*this)["editor"]->GetAction("IChromeViewAction"));
    const std::shared_ptr<std::vector<std::string>> m_answers = std::make_shared<std::vector<std::string>>();
};

std::string FileOf(const StoreAccount& account) {
    return FileContentHelper::Load((account.Folder() / "emailconfig.xml").string());
}

// What the browser would write otherwise, a font that isn't installed, and a size that isn't offered.
void PutOddSettings(const std::filesystem::path& folder) {
    MakeFile(folder / "emailconfig.xml",
             "<config usingSignature='1'><signature>&lt;P class=x>Ann&lt;BR/>\n</signature>"
             "<fontname>Gone Sans</fontname><fontsize>13</fontsize></config>");
}

// The odd values must be shown as they are and must survive OK as well: nothing was changed, so
// nothing may be rewritten in another form.
TEST(MailPageTest, OpeningAndClosingTenTimesLeavesTheFileAsItIs) {
    const StoreAccount account("ann@example.org", PutOddSettings);
    const std::string before = FileOf(account);
    for (int round = 0; round < 10; ++round) {
        const MailPage window;
        EXPECT_EQ(window.TextOf("tb_default_font_type_edit"), L"Gone Sans");
        EXPECT_EQ(window.TextOf("tb_default_font_size_edit"), L"13");
        // Rounds 0, 3, 6 and 9 press OK, rounds 1, 4 and 7 press Cancel, and rounds 2, 5 and 8
        // close the window directly.
        if (round % 3 == 2)
            window.Get()->Close(1);
        else
            window.Click(round % 3 ? "btn_cancel" : "btn_ok");
        ASSERT_FALSE(window.IsOpen());
        ASSERT_EQ(FileOf(account), before) << round;
    }
}

// In a mail, Tab would lead to the Send button.
TEST(MailPageTest, TheTabKeyGoesOnFromTheSignatureAndLeavesItAsItIs) {
    const StoreAccount account("ann@example.org", PutOddSettings);
    const std::string before = FileOf(account);
    const MailPage window;
    window.Write("");
    PressKey(ZQ::Types::KeyTab);
    EXPECT_TRUE(window.Shows("!document.hasFocus()"));
    window.Click("btn_ok");
    EXPECT_EQ(FileOf(account), before);
}

TEST(MailPageTest, KeepsTheChangesOfEachAccountUntilOkOrCancel) {
    const StoreAccount ann("ann@example.org", PutOddSettings), ben("ben@example.org");
    const std::string before = FileOf(ann);
    G::ContextManager()->SetCurrentContext(ann.Context()); // who is asked about, as her mail is in sight
    // Cancel comes first, so the second round starts from the untouched files, and the comparison
    // with the former content holds for both rounds.
    for (const bool ok : {false, true}) {
        const MailPage window;
        window.Write("Yours");
        window.Pick("tb_default_font_size_edit", L"18");
        window.Pick("combo_account", L"ben@example.org");
        // Ben has no odd settings, so 10.5 appearing in place of 18 tells that the page has
        // switched to him.
        ASSERT_TRUE(WaitFor([&] { return window.TextOf("tb_default_font_size_edit") == L"10.5"; }));
        EXPECT_TRUE(window.Shows("body.textContent.includes('Zorvan')"));
        // This switches off Ben's signature. Ann's box must still be ticked after the way back,
        // which shows that the pending changes are held per account.
        window.Click("using_signature");
        window.Pick("combo_account", L"ann@example.org");
        ASSERT_TRUE(WaitFor([&] { return window.TextOf("tb_default_font_size_edit") == L"18"; }));
        EXPECT_TRUE(window.IsChecked("using_signature"));
        EXPECT_TRUE(window.Shows("body.textContent.includes('Yours')"));
        window.Click(ok ? "btn_ok" : "btn_cancel");
        EXPECT_EQ(FileOf(ann) != before, ok);
        EXPECT_EQ(ben.Context()->EMailSettingManager()->IsEnabledSignature(), !ok);
    }
    // The new words join the old signature, and the font that isn't installed stays although the
    // size beside it was changed.
    EXPECT_THAT(FileOf(ann),
                AllOf(HasSubstr("Yours"), HasSubstr("Ann"), HasSubstr(">18<"), HasSubstr("Gone Sans")));
    EXPECT_THAT(FileOf(ben), AllOf(HasSubstr("Zorvan"), Not(HasSubstr("Yours"))));
}

TEST(MailPageTest, ATypedSignatureIsAskedAboutAtEscapeAndFoundAgainAfterACrash) {
    const StoreAccount ann("ann@example.org"), ben("ben@example.org");
    G::ContextManager()->SetCurrentContext(ann.Context());
    const std::string kept = (absolute(ann.Folder()) / "typed.json").string();
    std::string text;
    {
        const MailPage window;
        window.Write("Yours");
        window.Pick("combo_account", L"ben@example.org");
        EXPECT_TRUE(window.Shows("body.textContent.includes('Zorvan')"));
        // Cancel must keep the window open with the text in it, so that the second Escape can ask
        // again; Yes then stores the text and closes.
        for (const int answer : {ZQ::UI::AnswerCancel, ZQ::UI::AnswerYes}) {
            AnswerMessageBox(answer);
            bool handled = false;
            static_cast<CXmlForm*>(window.Get()->GetOwner())->KeyDown({ZQ::Types::KeyEscape}, handled);
            EXPECT_TRUE(WaitFor([] { return TakeMessages().size() == 1; }));
            EXPECT_EQ(window.IsOpen(), answer == ZQ::UI::AnswerCancel);
        }
        EXPECT_THAT(FileOf(ann), HasSubstr("Yours"));
    }
    {
        const MailPage window;
        window.Write("sincerely");
        window.Pick("combo_account", L"ben@example.org");
        // The typed text is written to its own file while the window is still open. A copy is
        // taken now, because Cancel clears the words from that file.
        EXPECT_TRUE(WaitFor([&] { return !(text = FileContentHelper::Load(kept)).empty(); }));
        window.Click("btn_cancel");
    }
    EXPECT_THAT(FileOf(ann), Not(HasSubstr("sincerely")));
    EXPECT_THAT(FileContentHelper::Load(kept), Not(HasSubstr("sincerely")));
    // Putting the copy back gives the state a crash would leave: the typed text is on disk, and no
    // closing window has cleared it.
    FileContentHelper::Save(kept, text);
    const MailPage window;
    EXPECT_TRUE(window.Shows("body.textContent.includes('sincerely')"));
    window.Click("btn_ok");
    EXPECT_THAT(FileOf(ann), HasSubstr("sincerely"));
}

TEST(MailPageTest, LeavingTheEditorMarksNoOtherTab) {
    const StoreAccount account;
    const MailPage window;
    window.Write("Yours");
    // The click takes the focus out of the editor. The account tab was not clicked, so the focus
    // must not land there.
    Click(window["tabs"]->FindChild("common_pager"));
    EXPECT_FALSE(window["tabs"]->FindChild("account_pager")->HasFocus());
}

using SignatureTest = SenderTest;

TEST_F(SignatureTest, ArrivesWithItsPictureThoughThePicturesFileIsGone) {
    const std::string picture = DecodeBase64(
        "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==");
    SignIn();
    {
        const MailPage window;
        window.Write("Kind regards");
        AnswerFilePanel({absolute(MakeFile("logo.png", picture)).wstring()});
        window.Click("tb_image");
        // The natural width is 0 until a picture has loaded, so this waits for the picture itself
        // and not just for its element.
        EXPECT_TRUE(window.Shows("document.images[0]?.naturalWidth"));
        window.Pick("tb_default_font_size_edit", L"18");
        window.Get()->Close(1);
    }
    // With the file gone before the mail is written, the picture can only come from what was
    // stored with the signature.
    std::filesystem::remove("logo.png");

    Compose window(account->GetContext());
    window.TypeInto("to", L"bob@example.org");
    window.Write("Hello");
    window["subject"]->SetText(L"Signed");
    window->SendEMail();
    const json11::Json mail = ReadWithPython(WaitForMail("bob@example.org"));
    std::map<std::string, json11::Json> parts;
    for (const auto& part : mail["parts"].array_items())
        parts[part["type"].string_value()] = part;
    EXPECT_EQ(parts["image/png"]["hex"], ToHex(picture));
    std::string id = parts["image/png"]["cid"].string_value();
    // The Content-ID is written in angle brackets, but a cid: address in the HTML names it without
    // them.
    std::erase_if(id, [](char c) { return c == '<' || c == '>'; });
    // The parts arrive as hex, so the expected words are turned into hex too. The chosen 18 points
    // are 18 * 96 / 72 = 24 pixels.
    EXPECT_THAT(parts["text/html"]["hex"].string_value(),
                AllOf(HasSubstr(ToHex("Kind regards")), HasSubstr(ToHex("cid:" + id + '"')),
                      HasSubstr(ToHex("font-size: 24px"))));
}

} // namespace
