/*
 * Answers message boxes and file panels by keys or in advance, and checks the results and which
 * files were opened meanwhile. A message box holds its caller up until it is answered, so the key
 * for it has to be posted as a task before it is shown. A file panel returns at once and reports
 * later to a FileLog, for which the tests wait. With AnswerMessageBox or AnswerFilePanel the
 * answer is laid down beforehand, and it is there when the call returns.
 */
#include "platform/viewkit/Dialogs.h"
#include "tests/viewkit/Helpers.h"

#include <boost/algorithm/string/replace.hpp>
#include <gmock/gmock.h>

#include <sys/inotify.h>
#include <unistd.h>

#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <fstream>

using namespace ZQ::Testing;
using namespace ZQ::UI;
using testing::ElementsAre;

namespace {

// Gathers the answers of one or more panels, and paths grows from one to the next. As chosen
// starts as true, it turns false only through an answer that says so. The list may be null, in
// which case no path is added.
struct FileLog : CBaseMiniComImplT<FileLog, INativeFileDialogCallback> {
    std::vector<std::wstring> paths;
    int answers = 0;
    bool chosen = true;
    void OnFileSelected(bool wasChosen, IDllList* list) override {
        ++answers;
        chosen = wasChosen;
        for (int i = 0; list && i < list->GetCount(); ++i) {
            CMiniComPointerT<IDllStringW> path;
            list->GetItem(i, path.ReceiveVoid());
            paths.emplace_back(path->GetCString());
        }
    }
};

// The default text holds a tag and an ampersand, so the tests that use it also pass such
// characters through the box.
int ShowBox(INativeWindow* owner, int buttons, const std::wstring& text = L"Save <b>this</b> & go?") {
    return Services().GetDialogService()->MessageBox(owner, text.c_str(), L"", buttons, 0, 2, 0);
}

// Shows a box and presses the key until it answers: it may take a while to come to the front.
int Ask(int buttons, int key, const std::wstring& text = L"Save?") {
    // Names the press that is still waiting. It has to be cancelled before Ask returns, because
    // the task refers to local variables here and its key would go to whatever window comes next.
    void* next = nullptr;
    const std::function<void()> press = [&] {
        // The next press is scheduled before the key goes out, so next is up to date even if this
        // very key ends the box.
        next = Tasks().DelayPost(new FunctionTask(press), 20);
        PressKey(key);
    };
    Tasks().Post(new FunctionTask(press));
    const int answer = ShowBox(nullptr, buttons, text);
    Tasks().Cancel(next);
    return answer;
}

} // namespace

// Escape gives Cancel where there is such a button and OK where that is the only one. Return gives
// the agreeing answer, OK or Yes.
TEST(MessageBox, KeysGiveTheSafeAnswer) {
    TestWindow window(R"(<window width="300" height="200"/>)");
    const struct {
        int buttons, key, answer;
    } cases[] = {
        {ButtonsOK, ZQ::Types::KeyEscape, AnswerOK},
        {ButtonsOKCancel, ZQ::Types::KeyEscape, AnswerCancel},
        {ButtonsYesNoCancel, ZQ::Types::KeyEscape, AnswerCancel},
        {ButtonsOKCancel, ZQ::Types::KeyReturn, AnswerOK},
        {ButtonsYesNoCancel, ZQ::Types::KeyReturn, AnswerYes},
    };
    for (const auto& one : cases)
        EXPECT_EQ(Ask(one.buttons, one.key), one.answer) << one.buttons << " " << one.key;
}

// A server's refusal of 900 KB held the window up for 13 seconds.
TEST(MessageBox, IsSoonThereHoweverLongItsText) {
    TestWindow window(R"(<window width="300" height="200"/>)");
    std::wstring text;
    // Three characters 600,000 times make 1.8 million, far more than a box can show.
    for (int i = 0; i < 600'000; ++i)
        text += L"no ";
    // The time covers the whole of Ask, from building the box until a key is accepted, as the
    // presses go on every 20 ms until then.
    const auto start = std::chrono::steady_clock::now();
    EXPECT_EQ(Ask(ButtonsOK, ZQ::Types::KeyEscape, text), AnswerOK);
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(8));
}

// An account would go for good because somebody has pressed its button twice.
TEST(MessageBox, IsNotAnsweredByTheKeyThatHasBroughtIt) {
    using namespace std::chrono;
    const TestWindow window(
        R"(<window id="asking" width="300" height="200"><button name="delete" text="Delete"/></window>)");
    int answer = 0, modifiers = 0;
    steady_clock::time_point pressed;
    steady_clock::duration between;
    // Waits, looking every millisecond, until GetKeyWindow() gives null, which is the sign that
    // the box has the keyboard. Then it presses Return at once and Escape after it. If the Return
    // counted, the answer would be OK; if it is ignored as it should be, Escape makes it Cancel.
    const std::function<void()> pressAgain = [&] {
        if (ZQ::UI::GetApplication()->GetKeyWindow()) // not yet the box
            return void(Tasks().DelayPost(new FunctionTask(pressAgain), 1));
        PressKey(ZQ::Types::KeyReturn, modifiers);
        between = steady_clock::now() - pressed;
        PressKey(ZQ::Types::KeyEscape);
    };
    const auto ask = [&] {
        // Posted before the box is shown, because ShowBox does not return until somebody has
        // answered.
        Tasks().Post(new FunctionTask(pressAgain));
        answer = ShowBox(window.Get(), ButtonsOKCancel);
    };
    window["delete"]->SetEvent(GuiEvent::Click, new FunctionEvent(ask));
    Services().GetHotKeyService()->RegisterForWindow("Ctrl+Return", "asking",
                                                     new FunctionKey([&](INativeWindow*) { ask(); }));
    // Without a modifier, Return clicks the focused button; with Ctrl it runs the hot key. Both
    // lead to ask, and the second press repeats exactly the keys of the first.
    for (const int held : {0, int(Ctrl)}) {
        modifiers = held;
        do { // until the machine lets it be as quick as a person
            window["delete"]->SetFocus();
            pressed = steady_clock::now();
            // The box is shown and answered within this call, so between and answer are set when
            // the condition below is read. A round of 500 ms, say, proves nothing and is repeated.
            PressKey(ZQ::Types::KeyReturn, modifiers);
        } while (between > 400ms);
        EXPECT_EQ(answer, AnswerCancel) << held;
    }
}

// The task runs while the box is up and closes its owner. The box must then end by itself with
// Cancel, and the owner must really go, which its last event shows.
TEST(MessageBox, GivesTheSafeAnswerWhenItsWindowGoes) {
    TestWindow window(R"(<window width="300" height="200"/>)");
    Tasks().Post(new FunctionTask([&] { window->Close(1); }));
    EXPECT_EQ(ShowBox(window.Get(), ButtonsYesNoCancel), AnswerCancel);
    EXPECT_EQ(window.diary->events.back(), "destroying");
}

// An answer laid down in advance spares the test any keys, and the text still arrives among the
// messages. The first TakeMessages clears out older ones.
TEST(MessageBox, CanBeAnsweredInAdvance) {
    TakeMessages();
    AnswerMessageBox(AnswerNo);
    EXPECT_EQ(Services().GetDialogService()->MessageBox(nullptr, L"Save?", L"", ButtonsYesNoCancel, 0, 2, 0),
              AnswerNo);
    EXPECT_THAT(TakeMessages(), ElementsAre(L"Save?"));
}

// The name was read as a page, and the picture that it gives was opened: the program hung on a device.
TEST(FilePanel, AsksForAnExistingFileByItsNameAlone) {
    namespace fs = std::filesystem;
    const fs::path folder = fs::current_path() / "saved", picture = fs::current_path() / "picture";
    fs::create_directory(folder);
    std::ofstream(picture) << "pixels";
    // A file name can't hold a slash, so the path of the picture is written with "&#47;" instead:
    // "/tmp/x" becomes "&#47;tmp&#47;x". Whoever reads the name as a page turns that back into a
    // path that can be opened.
    const std::string name =
        "a <img src=" + boost::replace_all_copy("file:" + picture.string(), "/", "&#47;") + "> b.pdf";
    // The file has to exist already, or the panel would have no reason to ask before saving.
    std::ofstream(folder / name) << "the first";
    // The watch starts after the picture has been written, so the test's own opening isn't
    // counted. IN_NONBLOCK makes read return -1 when there is no event, where it would otherwise
    // wait.
    const int watch = inotify_init1(IN_NONBLOCK);
    inotify_add_watch(watch, picture.c_str(), IN_OPEN);

    const TestWindow window(R"(<window width="300" height="200"/>)");
    const CMiniComPointerT<FileLog> log = new FileLog;
    Services().GetDialogService()->SaveFile(window.Get(), log.Get(), L"", fs::path(name).wstring().c_str(),
                                            folder.wstring().c_str(), L"", L"");
    Settle();
    bool isAsking = false;
    // Runs while the question is open and refuses it. The press of Return below is held up by the
    // question for that long, so isAsking is already true when it returns.
    Tasks().DelayPost(new FunctionTask([&] {
                          isAsking = true;
                          PressKey(ZQ::Types::KeyEscape);
                      }),
                      1000);
    PressKey(ZQ::Types::KeyReturn);
    EXPECT_TRUE(isAsking);
    // After the refusal the panel has not reported anything, neither a file nor a cancellation.
    EXPECT_EQ(log->answers, 0);
    char event[1000];
    EXPECT_EQ(read(watch, event, sizeof event), -1) << "the picture was opened";
    close(watch);
}

// It looked into them for their kind, and all windows waited where another user had put a pipe meanwhile.
TEST(FilePanel, OpensNoFileThatItShows) {
    namespace fs = std::filesystem;
    const fs::path folder = fs::current_path() / "shown";
    fs::create_directory(folder);
    // One name has an ending and the other has none, so the second gives no hint of the file's
    // kind.
    for (const char* name : {"Plan", "Plan 2.pdf"})
        std::ofstream(folder / name) << "the plan";
    const int watch = inotify_init1(IN_NONBLOCK);
    // All files share one watch descriptor, so a single read at the end tells whether any of them
    // was opened.
    for (const auto& file : fs::directory_iterator(folder))
        inotify_add_watch(watch, file.path().c_str(), IN_OPEN);

    const TestWindow window(R"(<window width="300" height="200"/>)");
    const CMiniComPointerT<FileLog> log = new FileLog;
    Services().GetDialogService()->OpenFile(window.Get(), log.Get(), L"", L"", folder.wstring().c_str(), L"",
                                            L"", false);
    // The condition never holds, so this uses up the whole time and lets the panel list the folder
    // and look at its files.
    WaitFor([] { return false; }, 1000);
    PressKey(ZQ::Types::KeyEscape);
    EXPECT_TRUE(WaitFor([&] { return log->answers == 1; }));
    char event[1000];
    EXPECT_EQ(read(watch, event, sizeof event), -1) << "a file was opened";
    close(watch);
}

// After Settle the panel is open and has not answered, and cancelling it brings a single answer.
// The same log then serves a second panel, and its two paths alone in the list show that the
// cancelled one added none.
TEST(FilePanel, AnswersOnceAlsoWhenItIsCancelled) {
    TestWindow window(R"(<window width="300" height="200"/>)");
    const CMiniComPointerT<FileLog> log = new FileLog;
    auto& dialogs = *Services().GetDialogService();
    dialogs.OpenFile(window.Get(), log.Get(), L"", L"", L"", L"", L"All file|*.*", true);
    Settle();
    EXPECT_EQ(log->answers, 0);
    PressKey(ZQ::Types::KeyEscape);
    EXPECT_TRUE(WaitFor([&] { return log->answers == 1; }));
    EXPECT_FALSE(log->chosen);

    AnswerFilePanel({L"/tmp/a.eml", L"/tmp/b.eml"});
    dialogs.OpenFile(window.Get(), log.Get(), L"", L"", L"", L"", L"eml|*.eml", true);
    EXPECT_THAT(log->paths, ElementsAre(L"/tmp/a.eml", L"/tmp/b.eml"));
}

// The first name loses its folder part and its leading dot. In the second the double quotes become
// single ones, while the dot inside stays, because the name does not begin with it. The slash in
// the expected text shows that nothing else stands before the name.
TEST(FilePanel, ProposesNoHiddenFile) {
    for (const auto& [name, saved] :
         {std::pair(L"../.bash_profile", L"/bash_profile"),
          std::pair(L"Offer \".bash_profile\" 2027.pdf", L"/Offer '.bash_profile' 2027.pdf")}) {
        TestWindow window(R"(<window width="300" height="200"/>)");
        const CMiniComPointerT<FileLog> log = new FileLog;
        Services().GetDialogService()->SaveFile(window.Get(), log.Get(), L"", name, L"", L"", L"");
        Settle();
        PressKey(ZQ::Types::KeyReturn);
        ASSERT_TRUE(WaitFor([&] { return log->answers == 1; }));
        EXPECT_THAT(log->paths, ElementsAre(testing::EndsWith(saved)));
    }
}

// The proposed name has no ending, and with "*.eml" as the only type ".eml" is added when Return
// accepts it.
TEST(FilePanel, SavesUnderTheEndingOfTheOnlyFileType) {
    TestWindow window(R"(<window width="300" height="200"/>)");
    const CMiniComPointerT<FileLog> log = new FileLog;
    Services().GetDialogService()->SaveFile(window.Get(), log.Get(), L"", L"Save As", L"", L"", L"eml|*.eml");
    Settle();
    PressKey(ZQ::Types::KeyReturn);
    ASSERT_TRUE(WaitFor([&] { return log->answers == 1; }));
    EXPECT_THAT(log->paths, ElementsAre(testing::EndsWith(L"/Save As.eml")));
}

// The next start of the desktop would run a launcher that was saved among the pictures.
TEST(FilePanel, AsksBeforeALinkLeadsToAHiddenFolder) {
    namespace fs = std::filesystem;
    // HOME has to be set, as the test makes folders and links in it.
    const fs::path home = std::getenv("HOME"), disk = fs::current_path() / "disk";
    for (const fs::path& folder : {home / ".config/autostart", home / "Holiday", disk})
        fs::create_directories(folder);
    // An older link of that name is removed first, because creating one over it would fail when
    // the test runs again. A relative goal counts from the folder that holds the link, so
    // "Holiday" means the one in the home folder.
    const auto link = [&](const char* name, const fs::path& goal) {
        fs::remove(home / name);
        fs::create_directory_symlink(goal, home / name);
        return home / name;
    };
    const fs::path photos = link("Photos", ".config/autostart");
    // The flag tells whether a question is due. Only a visible name that leads to a hidden folder
    // needs one: the hidden folder chosen directly shows what it is, and the other links lead to
    // visible folders.
    const std::pair<fs::path, bool> cases[] = {
        {photos, true},
        {home / ".config/autostart", false},
        {home / "Holiday", false},
        {link("Other disk", disk), false},
        {link("Here", "Holiday"), false},
    };
    // Saves a file into the folder or chooses the folder itself. Both the panel and a possible
    // question have been answered in advance, so chosen can be read straight after the call.
    const auto ask = [](const fs::path& folder, bool isFile) {
        const CMiniComPointerT<FileLog> log = new FileLog;
        AnswerFilePanel({(isFile ? folder / "a.jpg" : folder).wstring()});
        if (isFile)
            Services().GetDialogService()->SaveFile(nullptr, log.Get(), L"", L"a.jpg", L"", L"", L"");
        else
            Services().GetDialogService()->SelectFolder(nullptr, L"", log.Get());
        return log->chosen;
    };
    for (const bool isFile : {false, true})
        for (const auto& [folder, asks] : cases) {
            TakeMessages();
            // Refuses the question where one is due, so the choice must fail in that case alone.
            if (asks)
                AnswerMessageBox(AnswerCancel);
            EXPECT_EQ(ask(folder, isFile), !asks) << folder;
            // Compares the number of messages with the flag: one where a question is due, none
            // elsewhere.
            EXPECT_EQ(TakeMessages().size(), asks) << folder;
        }
    // Agreeing lets the same link through, so the question is a warning and not a ban.
    AnswerMessageBox(AnswerOK);
    EXPECT_TRUE(ask(photos, false));
}
