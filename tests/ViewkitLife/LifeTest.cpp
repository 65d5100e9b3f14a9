/*
 * Takes an application from before its creation to after its end and checks the order of events.
 * The life callbacks, the quit question, the window diaries and the tasks all append to s_story,
 * which is compared as one list when Run() has returned. The steps build on each other: services
 * first without a toolkit, then windows, the run, and calls on what is left over.
 */
#include "platform/viewkit/Dialogs.h"
#include "tests/viewkit/Helpers.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using namespace ZQ::UI;

namespace {

std::vector<std::string> s_story;

struct Life : CBaseMiniComImplT<Life, INativeApplicationLife> {
    void OnApplicationDidFinishLaunching() override { s_story.push_back("launched"); }
    void OnApplicationWillTerminate() override { s_story.push_back("terminating"); }
};

struct Question : CBaseMiniComImplT<Question, INativeQuitQuestion> {
    // Switched by the test between two calls of Quit(), so the first is turned down and the second
    // accepted.
    bool may = false;
    bool OnMayQuit() override {
        s_story.push_back(may ? "may quit" : "may not quit");
        return may;
    }
};

CMiniComPointerT<Diary> Write(INativeWindow* window, const std::string& name) {
    CMiniComPointerT<Diary> diary = new Diary;
    diary->refuse = true;
    // Copies the name, as the window goes long after this function has returned.
    diary->onDestroying = [name] { s_story.push_back(name + " destroyed"); };
    window->AddListener(diary.Get());
    return diary;
}

} // namespace

// One run of a program from its start to its end, which a process can have only once.
TEST(Application, EndsInOrderAlthoughItsWindowsRefuseToClose) {
    EXPECT_NE(GetApplication(), nullptr);
    EXPECT_NE(std::wstring(Services().GetPathService()->GetResourceFolder()), L"");
    EXPECT_EQ(Services().GetXmlUIService()->CreateNativeWindow("main.xml"), nullptr); // no toolkit yet

    // Counts who holds it: the delayed task below takes a copy, so a count of 1 at the end shows
    // that the task was destroyed without having run.
    const auto left = std::make_shared<int>();
    // Posted before there is an application, it has to wait for Run() and come after "launched".
    Tasks().Post(new FunctionTask([] { s_story.push_back("first task"); }));
    const CMiniComPointerT<INativeApplication> application = CreateApplication();
    ZQ::Testing::AddLayout("main.xml", R"(<window width="200" height="100"><edit name="field"/></window>)");
    INativeWindow* const main = Services().GetXmlUIService()->CreateNativeWindow("main.xml");
    INativeWindow* const other = Services().GetXmlUIService()->CreateNativeWindow("main.xml");
    const auto mainDiary = Write(main, "main window"), otherDiary = Write(other, "other window");
    main->Show();
    // Holds the control beyond the end of its window, for the calls at the end of the test.
    const CMiniComPointerT<IUIObject> kept = main->FindControl("field");

    const CMiniComPointerT<Question> question = new Question;
    application->SetQuitQuestion(question.Get());
    int answer = -1;
    // The first Quit() is refused. The second is posted, so it runs while MessageBox() is waiting,
    // and the end of the program then closes the question with Cancel.
    Tasks().Post(new FunctionTask([&] {
        application->Quit();
        question->may = true;
        Tasks().Post(new FunctionTask([&] { application->Quit(); }));
        Tasks().DelayPost(new FunctionTask([left] { s_story.push_back("never"); }), 100'000);
        // The end of the program answers what is still being asked.
        answer =
            Services().GetDialogService()->MessageBox(nullptr, L"Save?", L"", ButtonsYesNoCancel, 0, 2, 0);
    }));
    application->Run(main, new Life);

    // Both diaries refuse to close, yet both windows are destroyed, the main window last and
    // before "terminating".
    EXPECT_THAT(s_story, ElementsAre("launched", "first task", "may not quit", "may quit",
                                     "other window destroyed", "main window destroyed", "terminating"));
    EXPECT_EQ(answer, AnswerCancel);
    EXPECT_EQ(left.use_count(), 1);

    // What somebody still holds does nothing.
    kept->SetText(L"late");
    kept->SetVisible(0);
    EXPECT_EQ(kept->GetRect(), ZQ::Types::ZQRect{});
    // After the end a task is turned down, not kept for a run that will not come.
    EXPECT_FALSE(Tasks().Post(new FunctionTask([] {})));
    EXPECT_FALSE(application->RunOnce());
    EXPECT_EQ(application->GetWindowCount(), 0);
}
