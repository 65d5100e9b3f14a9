#include "Postwerk/email/model/mail/EMailInfo.h"
#include "Postwerk/email/model/mail/EMailInfoManager.h"
#include "Postwerk/email/model/part/EMailTextContentHandler.h"
#include "Postwerk/email/ui/print/EMailPrintForm.h"
#include "tests/Postwerk/reading/StoredMail.h"
#include "tests/ViewkitBrowser/WebServer.h"

using namespace Varnu::PluginNS;
using namespace testing;

namespace {

// WEB is a server that listens, RUN a script that would tell of itself, FILE a picture on this computer. What
// may be fetched has "picture" in its path.
const char* const kAttacks[] = {
    "<script>RUN</script><script src='WEB/script'></script><script src='fs://res/common/bridge.js' type=module></script>",
    "<img src=x onerror=\"RUN\"><svg onload=\"RUN\"><script>RUN</script></svg><details open ontoggle=\"RUN\"></details>",
    "<a href=\"javascript:RUN\">link</a> <a target=_top href=\"javascript:RUN\">link</a>",
    "<a target=_top href='fs://res/blank.html'>link</a> <a target=_self href='cid:OTHER'>link</a>",
    "<a href='smb://host/x' ping='WEB/ping'>link</a> <a href='FILE'>link</a> <a download href='data:text/html,x'>link</a>",
    "<iframe src='WEB/frame.html'></iframe><iframe src='FILE'></iframe><iframe src='cid:OTHER'></iframe>",
    "<iframe srcdoc=\"<script>RUN</script>\"></iframe><iframe src=\"data:text/html,<script>RUN</script>\"></iframe>",
    "<object data='WEB/object'></object><embed src='WEB/embed'><video poster='WEB/picture1' src='WEB/film' autoplay></video>",
    "<meta http-equiv=refresh content='0;url=WEB/refresh.html'><base href='WEB/base/'><img src='picture2'>",
    "<link rel=stylesheet href='WEB/style'><link rel=prefetch href='WEB/ahead'><link rel=preload as=font href='WEB/preload'>",
    "<style>@import 'WEB/import'; @font-face { font-family: f; src: url(WEB/font) } p { font-family: f }</style><p>text</p>",
    "<form action='WEB/form' method=post><input name=a autofocus onfocus=\"RUN\"><button>link</button></form>",
    "<meta name=referrer content=unsafe-url><img referrerpolicy=unsafe-url src='WEB/picture3'><div style='background:url(WEB/picture4)'>x</div>",
    "<img class=private src='FILE'><img class=private src='cid:OTHER'><img class=private src='localfile:FILE'>",
    "<img name=body><img name=close><img name=querySelectorAll><form name=documentElement><input name=closest>x</form>",
    "<noscript><p title=\"</noscript><img src=x onerror=RUN>\"></noscript><math><mtext><table><mglyph><style><img src=x onerror=\"RUN\">",
};

class HostileMail : public StoredMailTest {
protected:
    HostileMail() {
        std::ofstream("private.png") << Picture();
        AddPart(m_other, "other.png", Picture(), true);
    }

    std::string Fill(std::string html) const {
        boost::replace_all(html, "WEB", web.Url());
        boost::replace_all(html, "RUN", "top.ran=1;top.callNative('ran');prompt('call:1','ran')");
        boost::replace_all(html, "FILE", "file://" + std::filesystem::absolute("private.png").string());
        boost::replace_all(html, "OTHER", std::to_string(m_other) + ".other.png");
        return html;
    }

    // Reads the mail, clicks on all that it offers, and prints it. Gives the widths of its private pictures.
    std::string Use(int mailId) {
        const std::string privateWidths = "[...body.querySelectorAll('.private')].map(picture => picture.naturalWidth).join('')";
        const std::string body = "Reflect.get(Document.prototype, 'body', $('iframe').contentDocument)";
        const std::string isLoaded = "[...body.querySelectorAll('img')].every(picture => picture.complete && !picture.dataset.src)";
        pane.ShowMail(mailId);
        EXPECT_TRUE(pane.page.Becomes("(body => " + isLoaded + ")(" + body + ")"));
        std::string widths = pane.page.Eval("(body => " + privateWidths + ")(" + body + ")");
        const std::string links = body + ".querySelectorAll('a[href], button')";
        for (int i = std::stoi(pane.page.Eval(links + ".length")); i-- > 0;)
            pane.page.Click(links + "[" + std::to_string(i) + "] ?? $('h1')");
        EXPECT_EQ(pane.page.Eval("window.ran + ' ' + $$('.mail').length"), "undefined 1");

        EMailPrintFormAction::Print(account.Context(), account.Services().EMailInfoManager()->GetEMail(mailId));
        const auto window = WindowWithId("email_print");
        const PageProbe printed(window->FindControl("viewer"));
        EXPECT_TRUE(printed.Becomes("Reflect.get(Document.prototype, 'readyState', document) + location.protocol", "completeeditor:"));
        widths += printed.Eval("(body => " + privateWidths + ")(Reflect.get(Document.prototype, 'body', document))");
        EXPECT_THAT(printed.Calls(), IsEmpty());
        window->Close(1);
        return widths;
    }

    void ExpectNoHarm() {
        EXPECT_THAT(pane.page.Calls(), Not(Contains("ran")));
        EXPECT_THAT(web.Paths(), AllOf(Contains("/picture3"), Each(HasSubstr("picture"))));
        EXPECT_THAT(web.Requests(), Each(AllOf(Not(HasSubstr("Cookie")), Not(HasSubstr("Referer")))));
        EXPECT_THAT(opened.all, IsEmpty());
    }

    WebServer web;
    const Opened opened;
    const Pane pane{account.Context()};

private:
    const int m_other = Add("another mail");
};

} // namespace

TEST_F(HostileMail, ReachesNothingButItsPicturesOnceItIsCleaned) {
    for (const char* attack : kAttacks) {
        SCOPED_TRACE(attack);
        const int mailId = Add("");
        const auto text = boost::make_shared<std::string>(Fill(attack));
        auto summary = boost::make_shared<std::string>();
        std::string plain, cloudFiles;
        std::set<std::string> contentIds;
        EMailTextContentHandler::Process(true, mailId, text, plain, summary, contentIds, cloudFiles);
        SetText(mailId, *text);
        EXPECT_THAT(Use(mailId), Each('0'));
    }
    ExpectNoHarm();
}

TEST_F(HostileMail, RunsNoScriptAndOpensNoFrameEvenUncleaned) {
    for (const char* attack : kAttacks) {
        SCOPED_TRACE(attack);
        Use(Add(Html(Fill(attack))));
    }
    ExpectNoHarm();
}
