/*
 * Plays random editing sessions and checks that the editor hands over what its page shows, even
 * when the page's process is killed. Each session seeds the dice with its own number, so the same
 * choices can be played again. The first test asks for the content right after the last key and
 * compares it with the settled page. The second has the page report each state of its text into
 * calls, kills the process and looks for the restored text among the latest reports.
 */
#include "platform/viewkit/Exchange.h"
#include "tests/RichComposer/Crash.h"
#include "tests/RichComposer/Editor.h"

#include <random>

// Random sessions of a person who types, pastes, drops, undoes and changes the account. EDITOR_SESSIONS names
// their number; a few run always.
namespace {

// Leaves ASCII letters and digits only, so "a b" and "a" above "b" both become "ab": plain text
// and innerText may differ in blanks and line breaks.
std::string Letters(std::string text) {
    std::erase_if(text, [](unsigned char c) { return c >= 128 || !std::isalnum(c); });
    return text;
}

struct Answer : CBaseMiniComImplT<Answer, IRichComposerDelegate> {
    void OnGetHtml(IHandleHtmlResult* result) override {
        text = result ? result->GetPlainText() : "none";
        html = result ? result->GetSourceHtml() : "";
    }
    // Empty until the editor has answered; an answer without a result is "none", which lets a
    // waiting test tell the two apart.
    std::optional<std::string> text;
    std::string html;
};

class SessionsTest : public EditorTest {
protected:
    static int Count() {
        const char* const wanted = std::getenv("EDITOR_SESSIONS");
        return wanted ? std::atoi(wanted) : 10;
    }

    // Of 13 equally likely numbers, five type a word and two undo; each other action has one. The
    // word is drawn first, whether it is used or not.
    void Step() {
        const std::wstring word = L"word" + std::to_wstring(m_dice() % 1000) + L" ";
        switch (m_dice() % 13) {
        case 0:
            return PressKey(ZQ::Types::KeyReturn);
        case 1:
        case 2:
            return PressKey('Z', Ctrl);
        case 3:
            return PressKey('Y', Ctrl);
        case 4: {
            std::wstring text;
            // One paste in three has 150 lines, the others two.
            for (unsigned line = m_dice() % 3 ? 2 : 150; line > 0; --line)
                text += L"pasted " + word + L"\n";
            Services().GetClipboardService()->SetText(text.c_str());
            return PressKey('V', Ctrl);
        }
        case 5:
            return view->CallJS(
                ("qzt_editor_replace_sig({signature: 'Account" + std::to_string(m_dice() % 9) + "'})")
                    .c_str());
        case 6:
            return PressKey(ZQ::Types::KeyBackspace);
        case 7: // words and a picture; the keys go on where they fall
            Value(R"((data => (data.setData('text/html', '<i>dropped</i><img src="data:image/png;base64,)" +
                  std::string(kTinyPng) +
                  R"(">'), body.dispatchEvent(new DragEvent('drop', {dataTransfer: data, bubbles: true,
                      clientX: 30, clientY: 15}))))(new DataTransfer))");
            return;
        default:
            return Type(word);
        }
    }

    CMiniComPointerT<Answer> Ask() {
        const CMiniComPointerT<Answer> answer(new Answer);
        editor->AsyncGetHtmlContent(answer.Get());
        WaitFor([&] { return answer->text.has_value(); });
        return answer;
    }

    // The page tells each state of its text, and every half second. So a second is as long as the machine is
    // slow.
    void KeepDiary() {
        calls.clear();
        // The first write() records the text as it stands, so a session whose text never changes
        // still has a state to compare with.
        Value(R"js((() => {
            const write = () => callNative('state=' + bodyHtml());
            const beat = () => { callNative('beat'); setTimeout(beat, 500); };
            new MutationObserver(write).observe(body, {subtree: true, childList: true, characterData: true, attributes: true});
            write(), beat();
        })())js");
    }
    // The texts that were there between the last beat but two and the end.
    std::vector<std::string> LastSecond() const {
        std::vector<std::string> texts;
        int beats = 0;
        // Goes backwards and stops only after one state older than the third beat from the end,
        // for that text was still there when the span began. From state A, beat, state B, beat,
        // beat it returns B and A.
        for (auto call = calls.rbegin(); call != calls.rend(); ++call) {
            beats += *call == "beat";
            if (!call->starts_with("state="))
                continue;
            texts.push_back(call->substr(std::strlen("state=")));
            if (beats > 2)
                break;
        }
        return texts;
    }

    std::mt19937 m_dice;
};

TEST_F(SessionsTest, WhatIsHandedOverIsWhatWasOnTheScreen) {
    for (int session = 0; session < Count(); ++session) {
        SCOPED_TRACE(session);
        m_dice.seed(session);
        Load(R"(<div><br></div><div class="zorvan-sig">Account0</div>)");
        for (unsigned steps = 5 + m_dice() % 12; steps > 0; --steps)
            Step();
        Type(L"end");
        const auto answer = Ask(); // as Send does, at once
        EXPECT_THAT(*answer->text, HasSubstr("end"));
        Settle();
        EXPECT_EQ(answer->html, Body()); // nothing came later
        EXPECT_EQ(Letters(*answer->text), Letters(Value("body.innerText")));
    }
}

TEST_F(SessionsTest, TheEndOfTheProcessCostsNothingThatWasThereASecondBefore) {
    // A fifth of the sessions, rounded up: 10 give 2, and 1 still gives 1.
    for (int session = 0; session < (Count() + 4) / 5; ++session) {
        SCOPED_TRACE(session);
        m_dice.seed(session);
        Load(R"(<div><br></div><div class="zorvan-sig">Account0</div>)");
        KeepDiary();
        for (unsigned steps = 10 + m_dice() % 20; steps > 0; --steps) {
            // A condition that never holds makes this a pause of random length, so the process
            // ends at varying distances from the last changes.
            WaitFor([] { return false; }, m_dice() % 400);
            Step();
        }
        ASSERT_TRUE(EndRenderers());
        CMiniComPointerT<Answer> after;
        // Asks again until there is a content; after keeps the last answer for the comparison
        // below.
        ASSERT_TRUE(WaitFor([&] { return *(after = Ask())->text != "none"; }));
        // The newest states may be lost, but what comes back must equal one of the recorded ones
        // exactly, not a mixture.
        EXPECT_THAT(LastSecond(), testing::Contains(after->html));
    }
}

} // namespace
