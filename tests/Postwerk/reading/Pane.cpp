/*
 * Lets tests drive a mail view or a print window and question its page by script. A listener sets
 * the language, schemes and plug-in before the first test. A PageProbe hands wrapped JavaScript to
 * the browser control; the answer returns through a native callback, which tells it by its prefix
 * from the page's own calls. Answers arrive later, so the methods wait, and some ask again until a
 * value fits or time runs out. Pane and Paper each join a window to a probe and close that window
 * when they go.
 */
#include "tests/Postwerk/reading/Pane.h"

#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/platform/DllApplication.h"
#include "DllUIWrapper/platform/GlobalPathManager.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/page/scheme/ChromeProtocols.h"
#include "Postwerk/email/ui/print/EMailPrintForm.h"
#include "kernel/Extcore.h"
#include "platform/viewkit/Services.h"
#include "platform/viewkit/TestingOpener.h"
#include "tests/Postwerk/shell/Packages.h"
#include "tests/ViewkitBrowser/Pages.h"

#include <ranges>

using namespace Varnu;

namespace {

const std::string kProbe = "probe:";

// All tests here run in English, with the module's schemes and one script plug-in.
struct Preparation : testing::EmptyTestEventListener {
    void OnEnvironmentsSetUpEnd(const testing::UnitTest&) override {
        CSingletonSupportT<PlatformMLanguage>::GetInstance()->SetLanguage("en");
        RegisterChromeProtocol();
        const std::filesystem::path resources = ExtcoreNS::BundleResourceFolder();
        GetExtcore()->LoadPlugin((resources / "../PlugIns/libScriptAddinLoader.dylib").wstring().c_str());
        WritePackage(
            CGlobalPathManager::GetJSPlugInFolder() + L"/one.fs",
            {{"manifest.json",
              R"({"guid": "one", "pageScripts": [{"pages": ["emailgroup"], "js": ["a.js"]}]})"},
             {"a.js",
              "window.started = true; app.on('mail', (mail, card) => card.seen = app.url(mail.subject))"},
             {"a.css", "__extension_id__"}});
    }
};
// The comma expression gives the constant a value, so the listener is registered during static
// initialisation, before main. The listener list takes ownership and deletes it.
const bool kIsPrepared = (testing::UnitTest::GetInstance()->listeners().Append(new Preparation), true);

CMiniComPointerT<ZQ::UI::INativeWindow> MakeWindow(int width, int height) {
    AddLayout(
        "pane.xml",
        "<window id='pane' width='" + std::to_string(width) + "' height='" + std::to_string(height) +
            "'><panel name='email_toolbar' visible='0'/><browser name='email_content' weight='1'/></window>");
    return CDllApplication::GetServices()->GetXmlUIService()->CreateNativeWindow("pane.xml");
}

} // namespace

PageProbe::PageProbe(ZQ::UI::IUIObject* control)
    : m_control(control)
    , m_view(static_cast<IChromeViewAction*>(control->GetAction("IChromeViewAction"))) {
    // The callback shares ownership of the record, which therefore outlives the probe if need be.
    // "probe:7=true" is kept as "7=true" and answered with true; other messages go to calls and
    // get false.
    m_view->AddJavaCallback(new PageCalls([heard = m_heard](const std::string& text, const ReplyPointer&) {
        const bool isValue = text.starts_with(kProbe);
        isValue ? heard->values.push_back(text.substr(kProbe.size())) : heard->calls.push_back(text);
        return isValue;
    }));
}

// The text is put behind a return in an async function, so it may use await but must be an
// expression, not statements. What it throws comes back as text, like a value. The counter is
// shared by all probes, so a late "6=true" does not pass for the answer marked "7=".
std::string PageProbe::Eval(const std::string& expression, int milliseconds) const {
    static int count = 0;
    const std::string mark = std::to_string(++count) + "=";
    m_heard->values.clear();
    m_view->CallJS((R"((async () => {
        const $ = selector => document.querySelector(selector), $$ = selector => [...document.querySelectorAll(selector)];
        const frames = () => $$('iframe').map(frame => frame.contentDocument);
        const drawn = () => new Promise(done => requestAnimationFrame(() => requestAnimationFrame(done)));
        return ()" + expression +
                    "); })().catch(error => error).then(value => callNative('" + kProbe + mark +
                    "' + value));")
                       .c_str());
    // Searched anew after the wait, because answers that arrive meanwhile may move the vector's
    // elements.
    const auto find = [&] {
        return std::ranges::find_if(m_heard->values,
                                    [&](const std::string& value) { return value.starts_with(mark); });
    };
    return WaitFor([&] { return find() != m_heard->values.end(); }, milliseconds)
               ? find()->substr(mark.size())
               : "(no answer)";
}

testing::AssertionResult PageProbe::Becomes(const std::string& expression,
                                            const std::string& expected) const {
    // The limit is looked at between tries. One try may take 3 seconds, so a failure can come that
    // much later.
    const auto end =
        std::chrono::steady_clock::now() + std::chrono::seconds(std::getenv("IMPATIENT") ? 4 : 60);
    // A script that waits for a page is dropped when the next page is asked for.
    for (std::string value; (value = Eval(expression, 3'000)) != expected; WaitFor([] { return false; }, 10))
        if (std::chrono::steady_clock::now() > end)
            return testing::AssertionFailure() << expression << " stays \"" << value << '"';
    return testing::AssertionSuccess();
}

// The element is wrapped in a function, so each round finds it afresh, and two rounds in a row
// must give the same centre. Inside a mail's frame, the frame's corner is added: a frame at 20,100
// and a box at 10,30 that is 80 wide and 20 high give "70 140".
ZQ::Types::ZQPoint PageProbe::PlaceOf(const std::string& element) const {
    // While fonts and bodies come in, the element may still move or be drawn anew.
    const std::string place = Eval(R"((async find => {
        for (let former, place; ; former = place) {
            find().scrollIntoView({block: 'center'});
            await Promise.all([document, ...frames()].map(each => each?.fonts.status === 'loading' && each.fonts.ready));
            await drawn();
            const box = find().getBoundingClientRect();
            const frame = find().ownerDocument.defaultView.frameElement?.getBoundingClientRect() ?? {x: 0, y: 0};
            place = `${Math.round(frame.x + box.x + box.width / 2)} ${Math.round(frame.y + box.y + box.height / 2)}`;
            if (place === former)
                return place;
        }
    })(() => )" + element + ")");
    ZQ::Types::ZQPoint point{};
    // A missing element makes the script throw, so the error's text arrives here instead of two
    // numbers and shows in the failure.
    EXPECT_TRUE(std::istringstream(place) >> point.x >> point.y) << element << ": " << place;
    return {point.x + m_control->GetRect().x, point.y + m_control->GetRect().y};
}

void PageProbe::Click(const std::string& element, Button button) const {
    const auto place = PlaceOf(element);
    ClickAt(m_control->GetWindow(), place.x, place.y, button);
    Eval("await drawn()");
}

void PageProbe::SavePictures(const std::string& name) const {
    // Without PICTURES the list is empty, so the null folder is not used. Dark comes first, which
    // leaves the light look set at the end.
    const char* const folder = std::getenv("PICTURES");
    for (const bool dark : folder ? std::vector{true, false} : std::vector<bool>()) {
        SetDarkLook(dark);
        Eval("await drawn(), await drawn()");
        WaitFor([] { return false; }, 300);
        SavePicture(m_control->GetWindow(), folder + ("/" + name) + (dark ? "-dark.png" : "-light.png"));
    }
}

CMiniComPointerT<ZQ::UI::INativeWindow> WindowWithId(const std::string& id) {
    const auto windows = CDllApplication::GetWindows();
    for (const auto& window : windows | std::views::reverse)
        if (window->GetId() == id)
            return window;
    return nullptr;
}

int CountWindows(const std::string& id) {
    return std::ranges::count_if(CDllApplication::GetWindows(),
                                 [&](const auto& window) { return window->GetId() == id; });
}

Pane::Pane(const boost::shared_ptr<CEMailContext>& context, int width, int height)
    : window(MakeWindow(width, height))
    , view(PluginNS::CreateEMailRenderView(context)) {
    view->Attach(window->FindControl("email_toolbar"), window->FindControl("email_content"), true);
    window->Show();
    view->SetVisible(true);
    EXPECT_TRUE(page.Becomes("!!$('.nothing-open')"));
    // The list lives in the page, so the traps wait until the page has shown its empty state.
    page.Eval("window.errors = [], onerror = text => { errors.push(text); }, "
              "onunhandledrejection = event => { errors.push(event.reason); }");
}

Pane::~Pane() {
    // Asked while the page can still answer, before view and window go. An empty list turns into
    // "", several errors into one text joined by commas.
    EXPECT_EQ(page.Eval("window.errors ?? ''"), "");
    view.reset();
    window->Close(1);
    Settle();
}

void Pane::ShowMail(int mailId, int folderId, const std::vector<int>& targets) const {
    // The old cards may still be there when the next mail is asked for. Marked as former, they do
    // not satisfy the wait below.
    page.Eval("$('.conversation')?.classList.add('former')");
    view->ShowEx(folderId, view->GetContext()->AppRes()->EMailInfoManager()->GetEMail(mailId)->GetGroupId(),
                 targets);
    ASSERT_TRUE(page.Becomes("!!$('.conversation:not(.former)')"));
}

static CMiniComPointerT<ZQ::UI::INativeWindow> Print(const boost::shared_ptr<CEMailContext>& context,
                                                     int mailId) {
    PluginNS::EMailPrintFormAction::Print(context, context->AppRes()->EMailInfoManager()->GetEMail(mailId));
    return WindowWithId("email_print");
}

Paper::Paper(const boost::shared_ptr<CEMailContext>& context, int mailId) : window(Print(context, mailId)) {}

Paper::~Paper() {
    window->Close(1);
}

Opened::Opened() {
    SetOpener([this](const std::string& what) { all.push_back(what); });
}

Opened::~Opened() {
    // The opener holds this object's address, so it has to be replaced before the object goes.
    SetOpener({});
}
