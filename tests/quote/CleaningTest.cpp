/*
 * Pins down how the HTML of a mail is rewritten before it is shown inside a page. The cases hand
 * ProcessMail a text and the number 7 and compare parts of the result: the body, plain text,
 * summary, content ids and cloud files. The number comes back in the wrapper's class, in the scope
 * of style sheets and in the addresses of embedded parts, which keeps mails apart. Many cases
 * compare whole strings, so the order of attributes, quotes and spaces count too.
 */
#include "platform/quote/CleanMail.h"

#include <boost/algorithm/string/erase.hpp>
#include <boost/algorithm/string/replace.hpp>
#include <gmock/gmock.h>

using Quote::ProcessMail;
using testing::ElementsAre;

namespace {

// The wrapper of a mail whose body tag carries nothing. Attributes of the body are added to it, so
// cases with such a body don't use Inside.
const std::string kWrapper = R"(<div class="zorvan-mail zorvan-mail-7">)";

std::string Inside(const std::string& html) {
    const std::string body = ProcessMail(html, 7).body;
    EXPECT_TRUE(body.starts_with(kWrapper) && body.ends_with("</div>")) << body;
    // Cuts off the wrapper and the six characters of "</div>". The check above doesn't stop the
    // test, so a body shorter than the wrapper makes substr throw.
    return body.substr(kWrapper.size(), body.size() - kWrapper.size() - 6);
}

using Cases = std::initializer_list<std::pair<std::string, std::string>>;

TEST(Cleaning, KeepsWhatAMailIsMadeOf) {
    // Each text must come out to the letter. An HTML parser drops the first line end after a pre,
    // so the one in "<pre>\n\n  two" has to be written again, or the empty line would vanish.
    for (
        const std::string html : {
            R"(<h1 id="top" class="a b">A &amp; <b>B</b></h1><ol start="3"><li>x<ul><li>y</li></ul></li></ol>)",
            R"(<table width="600" bgcolor="#eee"><tbody><tr><td nowrap="" align="left">x</td></tr></tbody></table>)",
            R"(<a href="https://example.org/?a=1&amp;b=2" name="n">x</a><a href="mailto:a@b">y</a><a href="#n">z</a>)",
            R"(<img src="http://example.org/a.png" alt="&quot;" usemap="#m"><map name="m"><area href="tel:1"></map>)",
            R"(<img src="data:image/png;base64,AAAA"><font face="Arial" color="red">x</font>)",
            "<pre>\n\n  two\nlines</pre>",
        })
        EXPECT_EQ(Inside(html), html);
}

// A table gets as wide as its longest word, and what is centred beside it out of sight.
TEST(Cleaning, LetsTheAddressesOfSignInMailsBreak) {
    // A break goes behind "?t=" and then after each 30 letters, so 70 make 30, 30 and 10. The é
    // belongs to no such run and gets no break in front.
    const std::string host = "https://example.org/", token = std::string(70, 'x');
    EXPECT_EQ(Inside("<a>see " + host + "?t=" + token + "é</a>"),
              "<a>see " + host + "?t=<wbr>" + token.substr(0, 30) + "<wbr>" + token.substr(0, 30) + "<wbr>" +
                  token.substr(0, 10) + "é</a>");
    EXPECT_EQ(ProcessMail(host + token, 7).plainText, host + token);
    // Nothing breaks in a pre, nor in a word of 60 letters or an address of 20.
    for (const std::string& html :
         {"<pre>\n" + token + "</pre>", "<p>" + token.substr(0, 60) + " " + host + "</p>"})
        EXPECT_EQ(Inside(html), html);
}

TEST(Cleaning, LetsALinkWithoutItsSchemeLeadToTheWeb) {
    EXPECT_EQ(Inside("<a href=www.example.org/a>x</a>"), R"(<a href="http://www.example.org/a">x</a>)");
    EXPECT_EQ(Inside("<a href=//example.org/a><img src=//example.org/b></a>"),
              R"(<a href="https://example.org/a"><img src="https://example.org/b"></a>)");
    // What looks like a host gets http, and an @ makes it mailto. page.zip and x.y() are taken for
    // neither, so these links lose their address but keep their words.
    EXPECT_EQ(
        Inside("<a href=example.org/a>x</a><a href=ann@example.org>x</a><a href=page.zip>x</a><a "
               "href=x.y()>x</a>"),
        R"(<a href="http://example.org/a">x</a><a href="mailto:ann@example.org">x</a><a>x</a><a>x</a>)");
}

// As wikis and intranets write them.
TEST(Cleaning, LetsALinkLeadWhereItsPageLies) {
    // The base counts without its last step and its query: 6 takes the place of 5?a, a.png lies
    // beside it in /news/, and /top starts at the host. #n stays a place within the mail.
    EXPECT_EQ(
        Inside("<base href='https://example.org/news/5?a'><a href=6>x</a><a href=/top>x</a><a href=#n>x</a>"
               "<a href=javascript:x()>x</a><img src=a.png>"),
        R"(<a href="https://example.org/news/6">x</a><a href="https://example.org/top">x</a>)"
        R"(<a href="#n">x</a><a>x</a><img src="https://example.org/news/a.png">)");
    EXPECT_EQ(Inside("<base href=https://example.org><a href=a>x</a>"),
              R"(<a href="https://example.org/a">x</a>)");
    // A base on the disk isn't taken, which leaves passwd with nothing to start from.
    EXPECT_EQ(Inside("<base href=file:///etc/><a href=passwd>x</a>"), "<a>x</a>");
}

// Blue would not be seen on it.
TEST(Cleaning, KeepsTheColorOfLinksOnTheMailsOwnGround) {
    // The color is written to each link, as an anchor that has only a name must not take it.
    EXPECT_THAT(ProcessMail("<body bgcolor=#000033 link=#ffcc00><a href=#n>x</a><a name=n>y</a>", 7).body,
                testing::EndsWith("<a href=\"#n\" style=\"color:#ffcc00\">x</a><a name=\"n\">y</a></div>"));
}

TEST(Cleaning, DropsWhatCouldActOrReachOut) {
    // There are two kinds of loss. Script, svg, math, template and select go with all they
    // contain, while form, button, o:p and object give up only their tags or become a div, so
    // their words stay. "<svg/>" ends at once, so b stands behind it. Browsers skip the tab in
    // "java\tscript:", so the address has to be judged without it. Classes and ids that begin like
    // the wrapper's go as well, and of the four here just a is left.
    for (const auto& [html, clean] : Cases{
             {"a<script>x()</script><iframe src=x>b</iframe><!-- c --><title>d</title>e", "ae"},
             {"a<svg><text>b</text></svg><math><mi>c</mi></math><template>d</template><select><option>e</"
              "select>f",
              "af"},
             {"a<svg/>b", "ab"},
             {"<p><svg><g><path d=M1/><path d=M2/></g></svg>a</p><a><svg><path/></svg>b</a>",
              "<p>a</p><a>b</a>"},
             {"<meta http-equiv=refresh content=0><base href=//x><link href=x><input value=a><embed src=x>b",
              "b"},
             {"<form action=x><button>a</button><o:p>b</o:p><object data=x>c</object></form>",
              "<div>abc</div>"},
             {"<xmp><script></xmp>", "<pre>\n&lt;script&gt;</pre>"},
             {"<a onclick=x() target=t ping=p data-quoted href=' java\tscript:x()'>a</a>", "<a>a</a>"},
             {"<a href=smb://x>a</a><a href=/x>b</a><a href=cid:x>c</a>", "<a>a</a><a>b</a><a>c</a>"},
             {"<img src=file:///etc/passwd name=body srcset=http://x><img src='data:image/svg+xml,x'>",
              "<img><img>"},
             {"<p class='zorvan-sig a -qZt-x zorvan-mail' id=zorvan-x data-cloud-files=[]>a",
              R"(<p class="a">a</p>)"},
         })
        EXPECT_EQ(Inside(html), clean) << html;
}

// Or its white words would stand on white.
TEST(Cleaning, KeepsTheGroundOfAButton) {
    // The two declarations in front let a span take up room as a button does. They come first, so
    // that the button's own style can overrule them.
    EXPECT_EQ(
        Inside("<button style='background:#06c'><a href=https://example.org style='color:#fff'>Confirm"),
        R"(<span style="display:inline-block;box-sizing:border-box;background:#06c">)"
        R"(<a href="https://example.org" style="color:#fff">Confirm</a></span>)");
    // A rule for button has to follow it into the span, so its selector becomes a class. Where a
    // ground is lost with var(), white words get #757575. #333 can be read on white and gets none,
    // an empty background was no ground to lose, and in the last case the earlier #06c still
    // stands.
    for (const auto& [html, clean] : Cases{
             {"<style>button{background:#06c}</style><button><a href=#n style=color:#fff>x</a></button>",
              R"(<span class="zorvan-mail-button"><a href="#n" style="color:#fff">x</a></span>)"
              "<style>.zorvan-mail-7 .zorvan-mail-button{display:inline-block;box-sizing:border-box}"
              ".zorvan-mail-7 .zorvan-mail-button{background:#06c}</style>"},
             {"<style>button.a{background:#06c}.a{color:#fff}</style><button class=a>x</button>",
              R"(<span class="a zorvan-mail-button">x</span>)"
              "<style>.zorvan-mail-7 .zorvan-mail-button{display:inline-block;box-sizing:border-box}"
              ".zorvan-mail-7 .zorvan-mail-button.a{background:#06c}.zorvan-mail-7 .a{color:#fff}</style>"},
             {"<a href=#n><input type=button value=Confirm></a><input type=submit value=Send>",
              R"(<a href="#n">Confirm</a>)"},
             {"<b style='background:var(--brand);color:#fff'>x</b>",
              R"(<b style="color:#fff;background:#757575">x</b>)"},
             {"<b style='background:var(--brand);color:#333'>x</b>", R"(<b style="color:#333">x</b>)"},
             {"<b style='background:;color:#fff'>x</b>", R"(<b style="color:#fff">x</b>)"},
             {"<b style='background:#06c;background:var(--brand);color:white'>x</b>",
              R"(<b style="background:#06c;color:white">x</b>)"},
         })
        EXPECT_EQ(Inside(html), clean) << html;
}

// All looked alike.
TEST(Cleaning, TellsWhichTasksOfAListAreDone) {
    // A disabled box is only a mark and becomes a sign. One that could be ticked is a field and
    // goes, leaving " c".
    EXPECT_EQ(Inside("<ul><li><input type=checkbox disabled checked> a<li><input type=checkbox disabled> b"
                     "<li><input type=checkbox checked> c</ul>"),
              "<ul><li>\u2611 a</li><li>\u2610 b</li><li> c</li></ul>");
}

// "A à B" and "Thanks J" stood there.
TEST(Cleaning, ShowsTheSignsOfAFontThatFewComputersHave) {
    // A letter is a sign only where the innermost font is Wingdings or Symbol itself, not under
    // Wingdings 2 or behind Arial in a list. The private range means the same signs: 61664 is
    // 0xF0E0 and gives the arrow of 0xE0, 61537 is 0xF061 and gives the alpha of "a". Words such
    // as "Please call" or "Tom" stay words even in these fonts.
    for (const auto& [html, text] : Cases{
             {"Thanks <span style='font-family:Wingdings;mso-ascii-font-family:Calibri'>J</span> J",
              "Thanks \u263A J"},
             {"A <font face=Wingdings>\u00E0</font> B, <font face=Wingdings>&#61664;</font> C",
              "A \u2192 B, \u2192 C"},
             {"<p><span style='font-family:\"Wingdings\"'><span style='mso-list:Ignore'>\u00FC<span "
              "style='font:7.0pt \"Times New Roman\"'>&nbsp;J</span></span></span>done",
              "\u2713 Jdone"},
             {"<font face='Wingdings 2'>J</font><font face='Arial, Wingdings'>J</font>", "JJ"},
             {"5 <span style='font-family:Symbol'>m</span>g, <font face=Symbol>\u00B3 &#61537;</font>",
              "5 \u03BCg, \u2265 \u03B1"},
             {"<p><span style='font-family:Symbol'>\u00B7<span style='font:7.0pt \"Times New "
              "Roman\"'>&nbsp;</span></span>one",
              "\u2022 one"},
             {"<font face=Symbol>\u00B7</font><font face=Symbol> written on a Mac</font>",
              "\u2022 written on a Mac"},
             {"<font face=Wingdings>\u00A7</font><font face=Wingdings> Please call</font>, <font "
              "face=Symbol>Tom</font>",
              "\u25AA Please call, Tom"},
             {"<font face=Wingdings>lllmm JJ</font>", "\u25CF\u25CF\u25CF\u274D\u274D \u263A\u263A"},
             {"<font face='Segoe UI Symbol'>m</font><font face=Symbola>m</font>", "mm"},
             // Copied from a document; and a sign of a font of pictures.
             {"<p>\uF0B7 one<p>\uF0A7&nbsp;two<p><i>\uF0A7</i>", "\u2022 one\n\u25AA two\n\uF0A7"},
         })
        EXPECT_EQ(ProcessMail(html, 7).plainText, text) << html;
    // The sign is an ordinary character by now, so the element must no longer ask for the old
    // font.
    EXPECT_EQ(Inside("<b style='font-family:Wingdings'>J</b>"),
              "<b style=\"font-family:inherit\">\u263A</b>");
}

// Who copies a number that is drawn from its end would get another one than they see.
TEST(Cleaning, LetsLettersStandInTheirOrder) {
    // A bdo forces every character into its direction and would show 4321 as 1234. In a span with
    // the same dir, digits keep their order, so what is seen is what gets copied.
    EXPECT_EQ(Inside("<bdo dir=rtl style='color:red'>4321</bdo>"),
              R"(<span dir="rtl" style="color:red">4321</span>)");
}

// Many programs don't know what hides these words here, and would show them where the mail is passed on.
TEST(Cleaning, HidesNoWordsFromTheReaderAlone) {
    // display:none goes in front of the mail's own style, so a later display:block still wins, as
    // it would over the attribute. display:x is no valid value and font-display is another
    // property, so those two stay hidden. Browsers that know ruby don't show rp, so only brackets
    // may stay in it.
    for (const auto& [html, clean] : Cases{
             {"<p hidden>a</p><p style='display:block;color:red' hidden>b",
              R"(<p hidden="" style="display:none">a</p>)"
              R"(<p style="display:none;display:block;color:red" hidden="">b</p>)"},
             {"<b hidden style='display:x'>a</b><b hidden style='font-display:swap'>b</b>",
              R"(<b hidden="" style="display:none;display:x">a</b>)"
              R"(<b hidden="" style="display:none;font-display:swap">b</b>)"},
             {"<ruby>\u6f22<rp>(</rp><rt>kan</rt><rp> ) </rp></ruby>",
              "<ruby>\u6f22<rp>(</rp><rt>kan</rt><rp> ) </rp></ruby>"},
             {"<ruby>We<rp> do not</rp><rp>(<b>no</b></rp><rp>\u4e0d</rp></ruby> agree",
              "<ruby>We</ruby> agree"},
         })
        EXPECT_EQ(Inside(html), clean) << html;
}

TEST(Cleaning, TiesPartsToTheirMail) {
    // The number goes in front even of an id that looks numbered already: cid:8.c becomes
    // cid:7.8.c.
    const auto mail =
        ProcessMail("<body background=cid:a><img src='CID:B%40x'><img src=cid:8.c><img src=cid:a>"
                    "<img src=cid:e#f><p style='background:url(cid:d)'>",
                    7);
    // The ids are listed decoded, B%40x as B@x, with capitals before small letters, and a only
    // once although two places use it.
    EXPECT_THAT(mail.contentIds, ElementsAre("8.c", "B@x", "a", "d", "e#f"));
    // In the addresses they are encoded again, as a bare # would cut e#f short. Those before
    // &quot; stand in a url() within a style attribute.
    for (const char* address :
         {"cid:7.a&quot;", "\"cid:7.B%40x\"", "\"cid:7.8.c\"", "cid:7.d&quot;", "\"cid:7.e%23f\""})
        EXPECT_THAT(mail.body, testing::HasSubstr(address));
}

TEST(Cleaning, WrapperTakesOverTheBody) {
    // The dir of the body beats that of html, while lang comes from html. The colors from
    // attributes go in front of the body's own style, which therefore wins over them, as it does
    // in a browser.
    EXPECT_EQ(ProcessMail("<html lang=ar dir=ltr><body dir=rtl bgcolor=FFEEDD text=navy class=x onload=y() "
                          "style='margin:0;position:fixed'>a",
                          7)
                  .body,
              R"(<div class="zorvan-mail zorvan-mail-7 x" lang="ar" dir="rtl" )"
              R"(style="background-color:#FFEEDD;color:navy;margin:0">a</div>)");
}

// White words would stand on white if their ground were lost.
TEST(Cleaning, StylesTheBodyByItsClassAndId) {
    const auto sheetOf = [](const std::string& css) {
        const std::string body =
            ProcessMail("<body class='a dark' id=page>x<style>" + css + "</style>", 7).body;
        // Skips the seven characters of "<style>" and writes $ for the wrapper's class. The
        // closing tags stay on.
        return boost::replace_all_copy(body.substr(body.find("<style>") + 7), ".zorvan-mail-7", "$");
    };
    // The wrapper carries the class and id of the body, so a selector that may mean the body is
    // written twice: .dark becomes "$ .dark" for what lies within and "$.dark" for the wrapper
    // itself. .b and #b aren't on this body and need one form. With :first-child or "+ p" the
    // second form is left out, as the wrapper's neighbours belong to the page.
    for (const auto& [css, clean] : Cases{
             {".dark{top:0}", "$ .dark,$.dark{top:0}"},
             {"#page > .x b,.b,#b{top:0}", "$ #page > .x b,$#page > .x b,$ .b,$ #b{top:0}"},
             {".dark:first-child b,.dark + p{top:0}", "$ .dark:first-child b,$ .dark + p{top:0}"},
         })
        EXPECT_EQ(sheetOf(css), clean + "</style></div>") << css;
    EXPECT_TRUE(ProcessMail("<body class=dark id=page>x", 7)
                    .body.starts_with(R"(<div class="zorvan-mail zorvan-mail-7 dark" id="page">)"));
}

TEST(Cleaning, WritesDeclarationsAnew) {
    // Names and values are judged as CSS reads them, so p\6f sition counts as position. A dropped
    // declaration leaves the others alone, which the final top:0 shows in many cases. Amounts
    // matter: word-spacing of 20px stays and letter-spacing of 99pt goes, seven grid tracks stay
    // and 99 times nine go. Some values are replaced instead, because the rest of the declaration
    // is still wanted: wavy becomes solid, baseline becomes start, collapse becomes hidden for
    // visibility, and bidi-override becomes isolate.
    for (const auto& [css, clean] : Cases{
             {"color : RED ; font:12px/1.5 'Noto Sans',serif !important",
              "color:RED;font:12px/1.5 &quot;Noto Sans&quot;,serif !important"},
             {"width:calc(100% - 2px);background:linear-gradient(#fff,rgba(0,0,0,.5))",
              "width:calc(100% - 2px);background:linear-gradient(#fff,rgba(0,0,0,.5))"},
             {"position:fixed;p\\6f sition:fixed;--x:1;top:0", "top:0"},
             {"zoom:0;-webkit-mask-image:linear-gradient(red,red);-webkit-text-stroke:9px red;top:0",
              "top:0"},
             {"-webkit-text-fill-color:transparent;inline-size:0;Max-Inline-Size:0;block-size:0;contain:size;"
              "-webkit-logical-width:0;-webkit-opacity:0;-webkit-line-clamp:1;"
              "overflow:clip;overflow-x:CLIP;rotate:90deg;scale:0;translate:9px;transition:opacity 9999s;"
              "width:9px;overflow:hidden;text-overflow:clip",
              "width:9px;overflow:hidden;text-overflow:clip"},
             {"-webkit-text-size-adjust:1%;text-size-adjust:100%;content:linear-gradient(red,red);content:"
              "none",
              "text-size-adjust:100%;content:&quot;&quot;;content:none"},
             {"height:100vh;height:1\\76 h;height:5dvh;font-size:calc(9VW - 70px);top:0", "top:0"},
             {"all:unset!important;font-size:calc((8px - 1ch)*9);width:calc(1EX);margin:0 0 0 .8ex",
              "margin:0 0 0 .8ex"},
             {"font-size:calc((1em - 14px)*7);font:CALC(100%*7 + -98px) Arial;font-size:calc(1em*1.2);"
              "width:calc(100% - 2em)",
              "font-size:calc(1em *1.2);width:calc(100% - 2em)"},
             {"isolation:isolate;will-change:opacity;z-index:1;-webkit-box-reflect:above;offset-path:none;"
              "transform-style:preserve-3d;top:0",
              "top:0"},
             {"-webkit-user-modify:read-write;user-select:none;top:0", "top:0"},
             {"quotes:'not ' '';list-style:'not ' inside;list-style-type:'not ';font:1px 'A b';top:0",
              "font:1px &quot;A b&quot;;top:0"},
             {"counter-set:list-item 9874;list-style:lower-alpha", "list-style:lower-alpha"},
             {"grid-template-columns:1fr 2fr", "grid-template-columns:1fr 2fr"},
             {"grid-template-columns:repeat( 7,minmax(0,1fr))",
              "grid-template-columns:repeat( 7,minmax(0,1fr))"},
             {"grid-template-rows:1px repeat(100,1px);grid:Repeat(auto-fill,1px)/1px;"
              "grid-template-columns:repeat(99,1px 1px 1px 1px 1px 1px 1px 1px 1px);top:0",
              "top:0"},
             // All would lie in one place, as the names of a grid's areas are lost.
             {"grid-area:head;grid-row:span 2!important;grid-column:1/-1",
              "grid-row:span 2!important;grid-column:1/-1"},
             {"align-items:BASELINE!important;justify-self:baseline;vertical-align:baseline",
              "align-items:start!important;justify-self:start;vertical-align:baseline"},
             {"columns:1px;background:repeating-linear-gradient(red,blue .01px);top:0", "top:0"},
             {"float:left;shape-outside:linear-gradient(red,transparent)", "float:left"},
             {"outline:1px solid;Outline-Style:solid;text-decoration:underline WAVY red",
              "text-decoration:underline solid red"},
             {"visibility:Collapse!important;border-collapse:collapse;background-blend-mode:lighten;"
              "border-image:none;text-underline-offset:9px",
              "visibility:hidden!important;border-collapse:collapse"},
             {"letter-spacing:9999px;word-spacing:-9999PX;letter-spacing:+99pt;letter-spacing:1in;"
              "word-spacing:50em;letter-spacing:1e9px;word-spacing:calc(1px*9999);top:0",
              "top:0"},
             {"letter-spacing:-.02em;letter-spacing:0;letter-spacing:normal;word-spacing:+20px;"
              "letter-spacing:.5cm!important",
              "letter-spacing:-.02em;letter-spacing:0;letter-spacing:normal;word-spacing:+20px;"
              "letter-spacing:.5cm!important"},
             {"text-decoration:underline 1px rgb(255,0,0);text-decoration:underline 2em rgb(0,0,0);"
              "text-decoration-thickness:20px;text-decoration:line-through calc(2px*9);text-decoration:none",
              "text-decoration:underline 1px rgb(255,0,0);text-decoration:none"},
             {"direction:rtl;unicode-bidi:Bidi-Override;unicode-bidi:isolate-override!important;"
              "-webkit-rtl-ordering:visual",
              "direction:rtl;unicode-bidi:isolate;unicode-bidi:isolate!important"},
             {"a:expression(x);b:var(--x);c:image-set('x');d:'<';e:x\\(;top:0", "top:0"},
             {"a:url(file:///x);b:\\75rl(x.png);c:url( 'http://x/a;b' )", "c:url(&quot;http://x/a;b&quot;)"},
             {"a:ur/**/l(x);b:'open\n;top:0", "top:0"},
             {"background:#123 url() no-repeat;background:linear-gradient(red,red),url(a.png)",
              "background:#123 none no-repeat;background:linear-gradient(red,red),none"},
         })
        EXPECT_EQ(Inside("<p style=\"" + css + "\">"), "<p style=\"" + clean + "\"></p>") << css;
}

TEST(Cleaning, ConfinesStyleSheetsToTheMail) {
    // html, body and :root become the wrapper itself, and other selectors are placed within it.
    // Those that look beside the body go, since the page begins there. Only the failing selectors
    // of a list are dropped, and the rule goes when none is left. "b{top:1px" is closed, as a CSS
    // parser does at the end of the text.
    for (const auto& [css, clean] : Cases{
             {"<!-- p, a > b{top:0} -->", "$ p,$ a > b{top:0}"},
             {"a,a:link{color:red;display:block;background:url(http://x)}",
              "$ a,$ a:link{color:red;display:block;background:url(\"http://x\")}"},
             {"html,body,:root,html > body.x p,*{top:0}", "$,$,$,$.x p,$ *{top:0}"},
             {"body + p,body~*,~ p,html ~ body,body:not(a ~ b),body:has(p),p + p,b ~ b,[class~=a]{top:0}",
              "$ p + p,$ [class~=a]{top:0}"},
             {"@import 'x';@font-face{src:url(http://x)}@keyframes k{to{top:0}}p{top:0}", "$ p{top:0}"},
             {"@media screen and (max-width:600px){td[class='a']{top:0}}",
              "@media screen and (max-width:600px){$ td[class=\"a\"]{top:0}}"},
             {"@media (min-HEIGHT:9px){p{top:0}}b{top:0}", "$ b{top:0}"},
             {".sm\\:a,li:nth-child(2n+1){top:0}", "$ .sm\\3a a,$ li:nth-child(2n+1){top:0}"},
             {"p{top:0;content:'\\3c/style>'}b{top:1px", "$ p{top:0}$ b{top:1px}"},
             // They would be read here, and not in the quote of an answer, which goes without the sheet.
             {"i:before{content:'not ';display:block;color:red}p:first-letter{font-size:0}b{top:0}",
              "$ i:before{content:\"\";display:block}$ b{top:0}"},
             {"i:not(.a):after{content:'';display:list-item;outline:9px solid "
              "#fff}p:not(:hover):first-letter{color:#fff}",
              "$ i:not(.a):after{content:\"\"}"},
             // So would what is picked by attributes that links and pictures have in the reading pane only.
             {"a[target],a:not([ "
              "title]),a[*|Title],img:not([alt]),img[src*='#'],[class=title]{top:0;opacity:0}",
              "$ [class=title]{top:0;opacity:0}"},
             {"img[decoding]+b,td[background$='#'] b{display:none}b{top:0}", "$ b{top:0}"},
             // And by where the mail stands in a page.
             {"body:first-child b,html > body.x:not(:last-child) b,b:lang(en),body.x b{display:none}",
              "$.x b{display:none}"},
             // And by whether the person can write there, has marked it, or points at it.
             {"i:read-only,i:empty,i:not(:Read-Write),i::selection,body:hover "
              "i,i:not(:focus),i:link{opacity:0}",
              "$ i:link{opacity:0}"},
         }) {
        // Only the expected text is changed. A $ in the mail's rules, as in background$=, is part
        // of the CSS.
        const std::string sheet = boost::replace_all_copy(clean, "$", ".zorvan-mail-7");
        EXPECT_EQ(Inside("<style>" + css + "</style>"), "<style>" + sheet + "</style>") << css;
    }
    // The style tag is written without its attributes, so the media has to become a block, or the
    // rules for paper would hold on the screen.
    EXPECT_EQ(Inside("<style media=print>p{top:0}</style>"),
              "<style>@media print{.zorvan-mail-7 p{top:0}}</style>");
}

// Around it stands a friend's answer, with links and files of its own.
TEST(Cleaning, NothingInAQuoteCountsOutsideOfIt) {
    const std::string answer = "<p>No!</p><a href=\"example.org/list\">list</a>";
    for (const std::string page :
         {"<base href='https://evil.test/'>", "<html><body style='opacity:0'>Yes?</body></html>"}) {
        const std::string body = Inside("<blockquote>" + page + "</blockquote>" + answer);
        EXPECT_THAT(body, testing::AllOf(testing::HasSubstr("<p>No!</p>"),
                                         testing::HasSubstr("\"http://example.org/list\"")));
        // find returns the greatest number when it finds nothing, so a body without the opacity
        // passes, and one that has it must have it behind the start of the quote.
        EXPECT_EQ(body.find("opacity:0") < body.find("<blockquote"), false) << body;
    }
    const std::string file = "<p data-cloud-files='[{\"url\":\"http://x\"}]'>a</p>";
    EXPECT_EQ(ProcessMail("<blockquote>" + file + "</blockquote>" + answer, 7).cloudFiles, "");
    EXPECT_NE(ProcessMail(file + answer, 7).cloudFiles, "");
}

// Its sender would hide from others what somebody has answered.
TEST(Cleaning, TheSheetOfAQuoteSpeaksOfTheQuoteAlone) {
    // In this sheet, body means the new div around the content of the quote. Taken for the
    // wrapper, "body>p:first-child" would match "No!", the first paragraph of the answer, and hide
    // it.
    for (const std::string quote : {"<blockquote class=\"", "<div class=\"moz-forward-container "})
        EXPECT_THAT(
            Inside("<p>No!</p>" + quote + "a\"><div><style>body>p:first-child{display:none}</style><p>Yes?"),
            testing::AllOf(
                testing::HasSubstr("<p>No!</p>" + quote + "a\""),
                testing::HasSubstr(
                    "><div class=\"zorvan-mail-quote-5\" style=\"display:flow-root\"><div><p>Yes?"),
                testing::EndsWith("<style>.zorvan-mail-7 .zorvan-mail-quote-5 >p:first-child"
                                  "{display:none}</style>")));
}

// Many phones put it there with no element around it.
TEST(Cleaning, TheSheetBelowAHeaderSpeaksOfTheEarlierMailAlone) {
    const std::string sheet = "<style>body,p{top:0}</style>", answer = "<p>No!</p>",
                      header = "<p>-------- Original message --------</p>",
                      forward =
                          "<div class=moz-forward-container>" + header + "<div>" + sheet + "</div></div>";
    const auto of = [](const std::string& place) { return place + "," + place + " p{top:0}"; };
    const std::string ofMail = of(".zorvan-mail-7"), ofEarlier = of(".zorvan-mail-7 .zorvan-mail-quote");
    // A sheet above the header speaks of the whole mail, one below it only of what follows. In a
    // forward container the two scopes nest, with the container's outside. In a blockquote below
    // the header the quote's own scope is enough.
    for (const auto& [html, rules] : Cases{
             {sheet + answer + header + sheet + "<p>Yes?</p>", ofMail + ofEarlier},
             {header + "<p>Yes?</p>" + sheet, ofEarlier},
             {forward, of(".zorvan-mail-7 .zorvan-mail-quote-3 .zorvan-mail-quote")},
             {header + "<blockquote>" + sheet + "</blockquote>", of(".zorvan-mail-7 .zorvan-mail-quote-5")},
             // Tickets have both in one table, in which nothing could hold the earlier mail alone.
             {"<table><tr><td>" + header + "</td></tr><tr><td>" + sheet + "<p>Yes?</p></td></tr></table>",
              ofMail},
         })
        EXPECT_THAT(Inside(html), testing::EndsWith("<style>" + rules + "</style>")) << html;
}

// The quote of a long mail is cut, and the reading pane may show its beginning only.
TEST(Cleaning, CountsNoElementFromTheEndOfALongMail) {
    const std::string css = "<style>p:nth-LAST-child(2) b,b:not(:last-child),i:Only-of-type{display:none}"
                            "p:first-child{top:0}</style>";
    // Makes the mail long with empty elements and takes the scope out of the result, so that it
    // can be compared with the sheet as written.
    const auto sheetOf = [&](int elements) {
        std::string html = css;
        for (int i = 0; i < elements; ++i)
            html += "<i></i>";
        const std::string body = Inside(html);
        return boost::erase_all_copy(body.substr(body.find("<style>")), ".zorvan-mail-7 ");
    };
    EXPECT_EQ(sheetOf(100), css);
    // In so long a mail no element counts as the last. :not(*) matches nothing, so the rules for
    // the last but one and for an only i are dead, while :not(:last-child) becomes :not(:not(*)),
    // which holds for every b. :first-child counts from the front and stays.
    EXPECT_EQ(sheetOf(25'000), "<style>p:not(*):nth-child(2) b,b:not(:not(*)),i:not(*){display:none}"
                               "p:first-child{top:0}</style>");
}

TEST(Cleaning, PlainTextIsWhatAReaderSees) {
    // Blocks and rows end a line, and cells are parted by a space. Invisible fillers go, but the
    // zero-width non-joiner within a Persian word is part of its spelling and stays. U+0092 and
    // U+0080 are read as in Windows-1252, as an apostrophe and the euro sign. "<title/>" ends at
    // once only if no "</title>" follows. Otherwise all up to that tag is its content.
    for (const auto& [html, plain] : Cases{
             {"<title>t</title><style>p{top:0}</style><p>Hel<b>lo</b>\n  you</p>there<br>now",
              "Hello you\nthere\nnow"},
             {"<table><tr><td>a<td>b<tr><td>c</table>", "a b\nc"},
             {"<pre>a\nb</pre>", "a\nb"},
             {"Pre&shy;view&nbsp;&zwnj;&nbsp;&zwnj;&#847;&#8203; end", "Preview end"},
             {"می\u200Cخواهم", "می\u200Cخواهم"},
             {"it\xC2\x92s \x1B\xC2\x80 5", "it’s € 5"},
             // Whoever writes a mail as XML ends these at once.
             {"<title/><script src=\"x\" /><p>a<iframe src=\"x\"></iframe>b<iframe src=\"x\"/>c", "abc"},
             {"<title/>a</title><style type=\"text/css\" />p{margin:0}</STYLE>b<script "
              "src=//x.y/>c<d</script>",
              "b"},
         })
        EXPECT_EQ(ProcessMail(html, 7).plainText, plain) << html;
    EXPECT_EQ(ProcessMail("<p>one</p><p>two</p>", 7).summary, "one two");
    // Without any words the summary is a single space and not empty.
    EXPECT_EQ(ProcessMail("<img src=cid:a>", 7).summary, " ");
}

TEST(Cleaning, ListsOwnCloudFilesOnTheWeb) {
    // Of a web address, a file on the disk and a number that is no object, just the first may be
    // listed.
    const std::string files =
        R"(<div data-cloud-files='[{"url":"https://x/a"},{"url":"file:///b"},3]'>a</div>)";
    EXPECT_EQ(ProcessMail(files, 7).cloudFiles, R"([{"url": "https://x/a"}])");
    EXPECT_EQ(ProcessMail("Thanks<blockquote type=cite>" + files, 7).cloudFiles, "");
    const std::string gap =
        R"(<p data-cloud-files='[{"url":"https://x/a","filename":"a.pdf\u2003\u2003 No!"}]'>a)";
    // The wide spaces shrink to a single plain one, so that the end of a name can't stand far away
    // from its beginning.
    EXPECT_THAT(ProcessMail(gap, 7).cloudFiles, testing::HasSubstr(R"("a.pdf No!")"));
    // A list that can't be parsed counts as none.
    EXPECT_EQ(ProcessMail("<div data-cloud-files='[{'>a</div>", 7).cloudFiles, "");
}

} // namespace
