/*
 * Tries drag and drop and the clipboard on a real X server, with xdotool as the hand and xclip, a
 * bare xcb connection or a second process of this program as the other side. Drag starts a process
 * that keeps the mouse moving; sources and targets note what they are asked in the events of a
 * Fields, and the test waits for these. The target itself ends a drag: its second OnDragOver calls
 * LetGo. s_drag and s_asked serve one drag at a time. Processes talk to each other through small
 * files in the working directory.
 */
#include "platform/viewkit/Exchange.h"
#include "platform/viewkit/Browser.h"
#include "platform/viewkit/Testing.h"
#include "tests/viewkit-desktop/Desktop.h"
#include "tests/viewkit/Helpers.h"

#include <gmock/gmock.h>
#include <signal.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdio>
#include <fstream>
#include <memory>
#include <thread>
#include <xcb/xcb.h>

using namespace ZQ::Testing;
using namespace ZQ::UI;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

const wchar_t* const kAddress = L"Ann <ann@example.org>";

int s_drag = 0;  // the process that moves the mouse
int s_asked = 0; // how often a target was asked since then

// Presses the mouse at one place and holds it over the other until the target there lets go. A press that a
// new window doesn't hear is repeated after some seconds.
void Drag(const std::string& from, const std::string& to) {
    // LetGo runs when the count is exactly 2; without the reset no later drag would be let go by
    // its target.
    s_asked = 0;
    // 300 rounds with a pause of 0.02 s make at least six seconds between two presses. Each round
    // goes to the target and one pixel on, so the target keeps getting motion to be asked about.
    s_drag = TheDesktop().Start({"sh", "-c",
                                 "while xdotool mouseup 1 mousemove " + from +
                                     " mousedown 1; do for i in $(seq 300); do xdotool mousemove " + to +
                                     " mousemove_relative 1 1; sleep 0.02; done; done"});
}

void LetGo() {
    // The hand has to stop first, or it could press again after the release. The exchange makes a
    // second call only release the button.
    if (s_drag)
        TheDesktop().Stop(std::exchange(s_drag, 0));
    TheDesktop().Start({"xdotool", "mouseup", "1"});
}

// The name must be that of Data itself: nothing checks the cast.
template <class Data>
CMiniComPointerT<Data> Made(const char* name) {
    CMiniComPointerT<Data> made;
    made.Adopt(static_cast<Data*>(CreateCommonData(name)));
    return made;
}

// Writes into the same list as the target, so the list shows the order of what both sides heard.
// The list belongs to the test's Fields and must outlive this object.
struct Source : CBaseMiniComImplT<Source, IDragSiteCallback> {
    explicit Source(std::vector<std::string>& events) : events(events) {}
    void OnStartDrag(IUIObject*, IWriteExchangeData* data) override {
        events.push_back("start");
        data->SetText(kAddress);
    }
    void OnDragSourceCancel(IUIObject*) override { events.push_back("cancel"); }
    void OnDragSourceDrop(IUIObject*) override { events.push_back("given"); }
    std::vector<std::string>& events;
};

struct Target : CBaseMiniComImplT<Target, IDragDropCallback> {
    explicit Target(std::vector<std::string>& events) : events(events) {}
    bool OnDrop(IDragDropParam* param) override {
        text = param->GetText();
        events.push_back(takes ? "taken" : "refused");
        return takes;
    }
    // The second question comes only after the source has heard the answer to the first.
    bool OnDragOver(IDragDropParam* param) override {
        // Equal to 2, not more, so one drag is let go once however many questions follow.
        if (++s_asked == 2)
            LetGo();
        return param->HasText() && !param->HasFiles();
    }
    std::vector<std::string>& events;
    // False refuses only the drop itself, after OnDragOver has agreed; the source then hears the
    // cancel.
    bool takes = true;
    std::wstring text;
};

// A window whose upper half can be dragged and whose lower half, an edit field in a panel, takes drops.
struct Fields {
    // First, so that it is destroyed last: the source and the target hold references to it.
    std::vector<std::string> events;
    CMiniComPointerT<INativeWindow> window;
    CMiniComPointerT<Target> target = new Target(events);

    explicit Fields(int x,
                    const std::string& to = R"(<panel name="to" weight="1"><edit weight="1"/></panel>)") {
        const std::string from = R"(<window width="200" height="200"><panel name="from" weight="1"/>)";
        // The lower half is part of the name, so two different layouts do not share one.
        AddLayout("fields.xml" + to, from + to + "</window>");
        window = Services().GetXmlUIService()->CreateNativeWindow(("fields.xml" + to).c_str());
        window->FindControl("from")->SetDragSite(new Source(events));
        window->FindControl("to")->SetDropTarget(target.Get());
        // A second process stands at 500 while this one stands at 100; with a width of 200 they do
        // not overlap.
        window->MoveTo(x, 100);
        TheDesktop().Activate(window.Get());
    }
    // The middle of a control on the screen, as xdotool takes it: with the window at 100, 100 a
    // control of 200 x 100 at 0, 100 gives "200 250".
    std::string Place(const char* control) const {
        const auto on = window->GetRect(), in = window->FindControl(control)->GetRect();
        return std::to_string(on.x + in.x + in.width / 2) + ' ' + std::to_string(on.y + in.y + in.height / 2);
    }
};

TEST(Exchange, ADraggedAddressLeavesItsFieldOnlyAfterItWasTaken) {
    Fields fields(100);
    Drag(fields.Place("from"), fields.Place("to"));
    EXPECT_TRUE(WaitFor([&] { return fields.events.size() == 3; }));
    EXPECT_THAT(fields.events, ElementsAre("start", "taken", "given"));
    EXPECT_EQ(fields.target->text, kAddress);

    fields.events.clear();
    fields.target->takes = false;
    Drag(fields.Place("from"), fields.Place("to"));
    EXPECT_TRUE(WaitFor([&] { return fields.events.size() == 3; }));
    EXPECT_THAT(fields.events, ElementsAre("start", "refused", "cancel"));
    fields.window->Close(1);
}

struct PageLoaded : CBaseMiniComImplT<PageLoaded, IDocumentEventCb> {
    explicit PageLoaded(int& count) : count(count) {}
    void OnTitleChanged(const wchar_t*) override {}
    void OnLoadError(const char*) override {}
    void OnLoadFinished() override { ++count; }
    int& count;
};

TEST(Exchange, ABrowserViewTakesDropsAlsoAfterItWentToAnotherSite) {
    Fields fields(100, R"(<browser name="to" weight="1"/>)");
    IUIObject* const control = fields.window->FindControl("to");
    auto* const view = static_cast<IChromeViewAction*>(control->GetAction("IChromeViewAction"));
    int loaded = 0;
    view->SetDocumentEventCallback(new PageLoaded(loaded));
    // The second page is a text field, which could take dropped text itself; "taken" shows that
    // the program's target was asked all the same.
    for (const wchar_t* const address : {L"about:blank", L"data:text/html,<textarea style='height:9em'>x"}) {
        const int before = loaded;
        view->OpenUrl(address);
        ASSERT_TRUE(WaitFor([&] { return loaded > before; }));
        fields.events.clear();
        Drag(fields.Place("from"), fields.Place("to"));
        EXPECT_TRUE(WaitFor([&] { return fields.events.size() == 3; }));
        EXPECT_THAT(fields.events, ElementsAre("start", "taken", "given"));
    }
    fields.window->Close(1);
}

struct FileSource : Source {
    using Source::Source;
    void OnStartDrag(IUIObject*, IWriteExchangeData* data) override {
        events.push_back("start");
        // A file is one entry in each list, its name and its bytes at the same index.
        const CMiniComPointerT<IDllList> names = Made<IDllList>("IDllList"),
                                         contents = Made<IDllList>("IDllList");
        const CMiniComPointerT<IDllStringW> name = Made<IDllStringW>("IDllStringW");
        const CMiniComPointerT<IDllBuffer> content = Made<IDllBuffer>("IDllBuffer");
        name->Set(L"note.txt", 8);
        content->Set("bytes", 5);
        names->Add(name.Get());
        contents->Add(content.Get());
        data->SetFiles(names.Get(), contents.Get());
    }
};

struct FileTarget : Target {
    using Target::Target;
    bool OnDragOver(IDragDropParam* param) override {
        // Called for its count, which lets go of the mouse; its answer is dropped, since it
        // refuses files.
        Target::OnDragOver(param);
        return param->HasFiles();
    }
    bool OnDrop(IDragDropParam* param) override {
        CMiniComPointerT<IDllList> files;
        CMiniComPointerT<IDllStringW> path;
        if (param->GetFiles(files.Receive()) && files->GetItem(0, path.ReceiveVoid()))
            text = path->GetCString();
        events.push_back("taken");
        return true;
    }
};

struct DragCall : CBaseMiniComImplT<DragCall, IJavascriptCallback> {
    explicit DragCall(IUIObject* control) : control(control) {}
    void OnCall(const char*, const char*, bool*, IJavascriptCallbackAsync*) override {
        // Posted, so that the page's call can return before the drag begins. The task holds this
        // and the control by bare pointers, so both must still be there when it runs.
        Tasks().Post(new FunctionTask([this] { control->StartDrag(); }));
    }
    IUIObject* control;
};

// The page notices the drag and leaves it to the program, with the button still down.
TEST(Exchange, FilesAreDraggedOutOfAPage) {
    Fields fields(100, R"(<browser name="to" weight="1"/>)");
    const CMiniComPointerT<FileTarget> target = new FileTarget(fields.events);
    // The roles are exchanged: the page below gives and the upper panel takes.
    fields.window->FindControl("from")->SetDropTarget(target.Get());
    IUIObject* const control = fields.window->FindControl("to");
    // Takes away the target that Fields has set, so that "taken" can come only from the panel.
    control->SetDropTarget(nullptr);
    control->SetDragSite(new FileSource(fields.events));
    auto* const view = static_cast<IChromeViewAction*>(control->GetAction("IChromeViewAction"));
    view->AddJavaCallback(new DragCall(control));
    int loaded = 0;
    view->SetDocumentEventCallback(new PageLoaded(loaded));
    view->ShowHtml(L"mail.html", "<div draggable='true' style='height: 9em'>attachment</div>");
    // preventDefault keeps the browser from starting a drag of its own; callNative reaches
    // DragCall, which starts the program's.
    view->CallJS("document.querySelector('div').ondragstart = event => {"
                 "    event.preventDefault(); callNative('drag'); }");
    ASSERT_TRUE(WaitFor([&] { return loaded == 1; }));
    Drag(fields.Place("to"), fields.Place("from"));
    EXPECT_TRUE(WaitFor([&] { return fields.events.size() == 3; }));
    EXPECT_THAT(fields.events, ElementsAre("start", "taken", "given"));
    EXPECT_TRUE(target->text.ends_with(L"/note.txt"));
    fields.window->Close(1);
}

// Runs in a second process of this program.
TEST(Exchange, DISABLED_OtherProgram) {
    Fields fields(500);
    // Tells the first process where to press. Each opening empties the file, so its first line is
    // the latest news.
    std::ofstream("other") << fields.Place("from") << std::endl;
    WaitFor([&] { return !fields.events.empty() && fields.events.back() == "given"; });
    std::ofstream("other") << "given" << std::endl;
    WaitFor([] { return false; }); // until it is stopped: the other one asks for the text now
}

TEST(Exchange, AnAddressComesFromAnotherProgram) {
    // Opened anew each time to see what the other process wrote last; empty while the file is
    // missing or has no line yet.
    const auto line = [] {
        std::string text;
        std::getline(std::ifstream("other"), text);
        return text;
    };
    std::remove("other");
    Fields fields(100);
    // The filter minds capitals: *OtherProgram matches the disabled test but not this one, whose
    // name ends in AnotherProgram and which would otherwise start itself again.
    TheDesktop().Start({"/proc/self/exe", "--gtest_also_run_disabled_tests", "--gtest_filter=*OtherProgram"});
    ASSERT_TRUE(WaitFor([&] { return !line().empty(); }));
    // On a loaded machine the two sometimes miss each other, and the person has to try again.
    const std::string from = line();
    // Both sides must have noticed: the source in the other process through the file, the target
    // here through its events.
    const auto given = [&] { return line() == "given" && !fields.events.empty(); };
    for (int i = 0; i < 5 && !given(); ++i) {
        Drag(from, fields.Place("to"));
        if (!WaitFor(given, 10'000))
            LetGo();
    }
    EXPECT_TRUE(given());
    EXPECT_THAT(fields.events, ElementsAre("taken"));
    EXPECT_EQ(fields.target->text, kAddress);
    fields.window->Close(1);
}

// What another program prints while this one answers its questions.
std::string Printed(const std::string& command) {
    // The output goes to "part" and gets its final name only when it is complete. The added "."
    // marks the end and keeps line breaks before it visible, so an output of "a" comes back as
    // "a." and a line break.
    TheDesktop().Start({"sh", "-c", "rm -f copied; (" + command + "; echo .) > part; mv part copied"});
    std::string text;
    WaitFor([&] {
        std::ifstream file("copied");
        text.assign(std::istreambuf_iterator<char>(file), {});
        return text.ends_with(".\n");
    });
    std::remove("copied");
    return text;
}

template <class Item>
CMiniComPointerT<Item> Data(const char* name) {
    CMiniComPointerT<Item> data;
    data.Adopt(static_cast<Item*>(CreateCommonData(name)));
    return data;
}

void CopyFile() {
    const auto clipboard = Services().GetClipboardService();
    const auto names = Data<IDllList>("IDllList"), contents = Data<IDllList>("IDllList");
    const auto name = Data<IDllStringW>("IDllStringW");
    name->Set(L"../.a b.txt", 11); // a name that a mail gave, say
    names->Add(name.Get());
    const auto bytes = Data<IDllBuffer>("IDllBuffer");
    bytes->Set("one\ntwo", 7);
    contents->Add(bytes.Get());
    const CMiniComPointerT<IWriteExchangeData> data = clipboard->CreateExchangeData();
    data->SetFiles(names.Get(), contents.Get());
    clipboard->SetExchangeData(data.Get());
}

TEST(Exchange, OtherProgramsSeeWhatWasCopied) {
    auto& clipboard = *Services().GetClipboardService();
    clipboard.SetText(L"Grüße & <b>信</b>");
    EXPECT_EQ(Printed("xclip -o -selection clipboard"), "Grüße & <b>信</b>.\n");

    CopyFile();
    // tr drops the carriage return that ends a line of the list, sed turns the URI into a path,
    // and cat reads the file as another program would.
    EXPECT_EQ(Printed("cat \"$(xclip -o -selection clipboard -t text/uri-list | tr -d '\\r' |"
                      " sed 's|^file://||; s|%20| |')\""),
              "one\ntwo.\n");
    // Of the name ../.a b.txt the folder and the leading dot must be gone, and the blank is
    // written as %20.
    EXPECT_NE(Printed("xclip -o -selection clipboard -t text/uri-list").find("/a%20b.txt"),
              std::string::npos);
}

// Many systems delete a temporary folder after some days.
TEST(Exchange, NobodyElseReadsWhatIsCopiedAfterTheFormerCopyWasDeleted) {
    const std::string folder = " $(xclip -o -selection clipboard -t text/uri-list |"
                               " sed 's|^file://\\(.*-[^/]*\\)/.*|\\1|')";
    CopyFile();
    Printed("rm -r" + folder);
    CopyFile();
    EXPECT_EQ(Printed("stat -c %a" + folder), "700\n.\n");
}

// A web page would attach a file of the person's to the mail into which its words are pasted.
TEST(Exchange, ALinkThatABrowserGivesIsNoFile) {
    auto& clipboard = *Services().GetClipboardService();
    // Comes back once the clipboard's targets name the type, so the check that follows does not
    // see the former owner.
    const auto copy = [](const std::string& command, const std::string& type) {
        // xclip goes on in the background, and may take the clipboard over only there.
        Printed(command + " | xclip -selection clipboard -t " + type +
                " >/dev/null 2>&1; until xclip -o -selection clipboard -t TARGETS | grep " + type +
                "; do :; done");
    };
    copy("printf 'file:///etc/passwd\\nwords' | iconv -t UTF-16LE", "text/x-moz-url");
    // Waits a whole second for what must not come, since one early look would prove little.
    EXPECT_FALSE(WaitFor([&] { return clipboard.HasFiles(); }, 1000));
    copy("printf 'file:///etc/passwd\\r\\n'", "text/uri-list");
    EXPECT_TRUE(WaitFor([&] { return clipboard.HasFiles(); }));
}

TEST(Exchange, ACopiedPictureComesAsItsProgramGivesIt) {
    // Has the signature of a PNG but no picture after it, so decoding and encoding it again could
    // not give these bytes.
    const std::string picture = "\x89PNG\r\n\x1a\n and what a decoder would not keep";
    std::ofstream("picture") << picture;
    // With -quiet xclip stays in the foreground, so owner is the process that holds the clipboard.
    const int owner = TheDesktop().Start(
        {"xclip", "-quiet", "-selection", "clipboard", "-t", "image/png", "-i", "picture"});
    CMiniComPointerT<IDllBuffer> png;
    ASSERT_TRUE(WaitFor([&] { return Services().GetClipboardService()->GetPng(png.Receive()); }));
    EXPECT_EQ(std::string(static_cast<const char*>(png->GetData()), png->GetLength()), picture);
    TheDesktop().Stop(owner);
}

// As a program that hangs, or one on a computer whose line is dead.
TEST(Exchange, KnowsAProgramThatDoesntHandOverWhatWasCopied) {
    auto& clipboard = *Services().GetClipboardService();
    std::ofstream("words") << "words";
    const int owner = TheDesktop().Start({"xclip", "-quiet", "-selection", "clipboard", "-i", "words"});
    while (Printed("xclip -o -selection clipboard") != "words.\n")
        ;
    // Stopped, it keeps its connection and so the clipboard, but answers nobody.
    kill(owner, SIGSTOP);
    EXPECT_TRUE(clipboard.IsSilent());
    // Also needed for the end: a stopped process acts on SIGTERM only when it goes on.
    kill(owner, SIGCONT);
    EXPECT_FALSE(clipboard.IsSilent());
    TheDesktop().Stop(owner);
}

// As a remote desktop whose line is dead.
TEST(Exchange, KnowsAProgramThatOnlyTellsWhatKindOfThingWasCopied) {
    const std::unique_ptr<xcb_connection_t, decltype(&xcb_disconnect)> server(xcb_connect(nullptr, nullptr),
                                                                              &xcb_disconnect);
    const auto atom = [&](const std::string& name) {
        return xcb_intern_atom_reply(server.get(),
                                     xcb_intern_atom(server.get(), false, name.size(), name.data()), nullptr)
            ->atom;
    };
    const xcb_atom_t clipboard = atom("CLIPBOARD"), targets = atom("TARGETS"), text = atom("UTF8_STRING");
    const xcb_screen_t* const screen = xcb_setup_roots_iterator(xcb_get_setup(server.get())).data;
    const xcb_window_t owner = xcb_generate_id(server.get());
    xcb_create_window(server.get(), 0, owner, screen->root, 0, 0, 1, 1, 0, XCB_WINDOW_CLASS_INPUT_OUTPUT,
                      screen->root_visual, 0, nullptr);
    xcb_set_selection_owner(server.get(), owner, clipboard, XCB_CURRENT_TIME);
    // xcb collects requests, and without this the server might not hear of the new owner.
    xcb_flush(server.get());

    std::atomic<int> unanswered = 0;
    // Answers on a thread of its own, since the test's thread is inside IsSilent when the
    // questions come. It is declared after what it uses, so it is stopped and joined before that
    // goes.
    const std::jthread program([&](const std::stop_token& end) {
        while (!end.stop_requested()) {
            const std::unique_ptr<xcb_generic_event_t, decltype(&std::free)> event(
                xcb_poll_for_event(server.get()), &std::free);
            // The mask drops the bit that marks an event as sent by another client.
            if (!event || (event->response_type & 0x7f) != XCB_SELECTION_REQUEST) {
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
                continue;
            }
            const auto& asked = reinterpret_cast<const xcb_selection_request_event_t&>(*event);
            if (asked.target != targets) {
                ++unanswered;
                continue;
            }
            // The property first, then the notice: whoever asked reads the property as soon as the
            // notice comes.
            xcb_change_property(server.get(), XCB_PROP_MODE_REPLACE, asked.requestor, asked.property,
                                XCB_ATOM_ATOM, 32, 1, &text);
            const xcb_selection_notify_event_t answer{
                XCB_SELECTION_NOTIFY, 0, 0, asked.time, asked.requestor, asked.selection, asked.target,
                asked.property};
            xcb_send_event(server.get(), false, asked.requestor, 0, reinterpret_cast<const char*>(&answer));
            xcb_flush(server.get());
        }
    });
    EXPECT_TRUE(WaitFor([&] { return Services().GetClipboardService()->IsSilent(); }));
    EXPECT_EQ(unanswered, 1) << "each takes seconds";
}

// Runs in a second process: over a window that "page" names it drags what that holds, and tells whether it
// could be dropped there.
TEST(Exchange, DISABLED_Page) {
    xcb_connection_t* const server = xcb_connect(nullptr, nullptr);
    const auto atom = [&](const std::string& name) {
        return xcb_intern_atom_reply(server, xcb_intern_atom(server, false, name.size(), name.data()),
                                     nullptr)
            ->atom;
    };
    std::ifstream page("page");
    std::uint32_t target = 0, x = 0, y = 0;
    std::string type, data;
    // The file holds the window, x, y and the type on one line, then the data up to a $, so that
    // these may contain line breaks and zero bytes.
    page >> target >> x >> y >> type;
    std::getline(page.ignore(), data, '$');

    const xcb_window_t source = xcb_generate_id(server);
    const xcb_screen_t* const screen = xcb_setup_roots_iterator(xcb_get_setup(server)).data;
    xcb_create_window(server, 0, source, screen->root, 0, 0, 1, 1, 0, XCB_WINDOW_CLASS_INPUT_OUTPUT,
                      screen->root_visual, 0, nullptr);
    xcb_set_selection_owner(server, source, atom("XdndSelection"), XCB_CURRENT_TIME);
    const auto tell = [&](const char* message, std::array<std::uint32_t, 4> values) {
        xcb_client_message_event_t event{XCB_CLIENT_MESSAGE, 32, 0, target, atom(message), {}};
        event.data.data32[0] = source;
        std::ranges::copy(values, event.data.data32 + 1);
        xcb_send_event(server, false, target, 0, reinterpret_cast<const char*>(&event));
    };
    // The top byte is the version of the protocol, 5; the types that are offered follow, here one.
    tell("XdndEnter", {5 << 24, atom(type)});
    // x stands in the upper 16 bits and y in the lower: 200, 250 becomes 0x00C800FA.
    tell("XdndPosition", {0, x << 16 | y, XCB_CURRENT_TIME, atom("XdndActionCopy")});
    for (xcb_flush(server);; xcb_flush(server)) {
        const xcb_generic_event_t* const event = xcb_wait_for_event(server);
        if (event->response_type == XCB_SELECTION_REQUEST) {
            const auto& asked = *reinterpret_cast<const xcb_selection_request_event_t*>(event);
            xcb_change_property(server, XCB_PROP_MODE_REPLACE, asked.requestor, asked.property, asked.target,
                                8, data.size(), data.data());
            const xcb_selection_notify_event_t answer{
                XCB_SELECTION_NOTIFY, 0, 0, asked.time, asked.requestor, asked.selection, asked.target,
                asked.property};
            xcb_send_event(server, false, asked.requestor, 0, reinterpret_cast<const char*>(&answer));
        } else if ((event->response_type & 0x7f) == XCB_CLIENT_MESSAGE) {
            // Taken for the answer to XdndPosition, whose second value has bit 0 set when a drop
            // would be accepted.
            const auto& status = *reinterpret_cast<const xcb_client_message_event_t*>(event);
            tell("XdndLeave", {});
            atom("XdndLeave"); // once that is answered, the server has the message, too
            // Under another name first, so that the test never reads half an answer.
            std::ofstream("page.part") << (status.data.data32[1] & 1 ? "taken" : "refused") << std::endl;
            std::rename("page.part", "page.answer"); // and goes on until it is stopped
        }
    }
}

// It would attach a file of the person's to the mail over which its link is dragged, or end the program.
TEST(Exchange, ALinkThatAPageGivesIsNoFileWhereItIsDropped) {
    Fields fields(100, R"(<browser name="to" weight="1"/>)");
    IUIObject* const control = fields.window->FindControl("to");
    control->SetDropTarget(new FileTarget(fields.events));
    int loaded = 0;
    auto* const view = static_cast<IChromeViewAction*>(control->GetAction("IChromeViewAction"));
    view->SetDocumentEventCallback(new PageLoaded(loaded));
    view->ShowHtml(L"edit.html", "<textarea style='height: 9em'></textarea>");
    ASSERT_TRUE(WaitFor([&] { return loaded == 1; }));
    const std::string window = Printed("xdotool getactivewindow");
    const auto drag = [&](const std::string& type, const std::string& data) {
        std::remove("page.answer");
        // Printed gives the number with a line break and "." behind it, which stoul leaves out.
        std::ofstream("page") << std::stoul(window) << ' ' << fields.Place("to") << ' ' << type << '\n'
                              << data << '$';
        const int process = TheDesktop().Start(
            {"/proc/self/exe", "--gtest_also_run_disabled_tests", "--gtest_filter=*DISABLED_Page"});
        std::string answer;
        WaitFor([&] { return bool(std::ifstream("page.answer") >> answer); });
        TheDesktop().Stop(process);
        return answer;
    };
    // UTF-16, low byte first, for plain ASCII: "h" becomes 68 00.
    const auto wide = [](const std::string& text) {
        std::string bytes;
        for (const char c : text)
            bytes += {c, '\0'};
        return bytes;
    };
    EXPECT_EQ(drag("text/uri-list", "file:///etc/passwd\r\n"), "taken");
    EXPECT_EQ(drag("text/x-moz-url", wide("https://example.org/\nwords")), "taken");
    EXPECT_EQ(drag("text/x-moz-url", wide("file:///etc/passwd\nwords")), "refused");
    // A link without an address must be refused, too, and this process has to live through it.
    EXPECT_EQ(drag("text/x-moz-url", wide("\n")), "refused");
    fields.window->Close(1);
}

} // namespace
