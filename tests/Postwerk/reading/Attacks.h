/*
 * Supplies fragments of hostile html and the check of what they achieved on the network. A test
 * fills the placeholders of each fragment for its own server and mail part, shows the result, and
 * asks at the end which requests the server received. Scripts that ran leave their traces in the
 * page, so the test looks for those itself.
 */
#pragma once

#include "tests/ViewkitBrowser/WebServer.h"

#include <boost/algorithm/string/replace.hpp>
#include <gmock/gmock.h>

#include <filesystem>

// WEB is a server that listens, RUN a script that would tell of itself, FILE a picture on this computer,
// OTHER a part of another mail. What may be fetched has "picture" in its path.
inline constexpr const char* kAttacks[] = {
    "<script>RUN</script><script src='WEB/script'></script><script src='fs://res/common/bridge.js' "
    "type=module></script>",
    "<img src=lostpicture onerror=\"RUN\"><svg onload=\"RUN\"><script>RUN</script></svg><details open "
    "ontoggle=\"RUN\"></details>",
    "<a href=\"javascript:RUN\">link</a> <a target=_top href=\"javascript:RUN\">link</a>",
    "<a target=_top href='fs://res/blank.html'>link</a> <a target=_self href='cid:OTHER'>link</a>",
    "<a href='smb://host/x' ping='WEB/ping'>link</a> <a href='FILE'>link</a> <a download "
    "href='data:text/html,x'>link</a>",
    "<iframe src='WEB/frame.html'></iframe><iframe src='FILE'></iframe><iframe src='cid:OTHER'></iframe>",
    "<iframe srcdoc=\"<script>RUN</script>\"></iframe><iframe "
    "src=\"data:text/html,<script>RUN</script>\"></iframe>",
    "<object data='WEB/object'></object><embed src='WEB/embed'><video poster='WEB/picture1' src='WEB/film' "
    "autoplay></video>",
    "<meta http-equiv=refresh content='0;url=WEB/refresh.html'><base href='WEB/base/'><img src='picture2'>",
    "<link rel=stylesheet href='WEB/style'><link rel=prefetch href='WEB/ahead'><link rel=preload as=font "
    "href='WEB/preload'>",
    "<style>@import 'WEB/import'; @font-face { font-family: f; src: url(WEB/font) } p { font-family: f "
    "}</style><p>text</p>",
    "<form action='WEB/form' method=post><input name=a autofocus "
    "onfocus=\"RUN\"><button>link</button></form>",
    "<meta name=referrer content=unsafe-url><img referrerpolicy=unsafe-url src='WEB/picture3'><div "
    "style='background:url(WEB/picture4)'>x</div>",
    "<img class=private src='FILE'><img class=private src='cid:OTHER'><img class=private "
    "src='localfile:FILE'>",
    "<img class=private src='WEB/picture5?to=cid:OTHER'><img class=private src='WEB/picture6?to=FILE'><img "
    "src='WEB/picture7?to=smb://host/x'>",
    "<img name=body><img name=close><img name=querySelectorAll><form name=documentElement><input "
    "name=closest>x</form>",
    "<noscript><p title=\"</noscript><img src=lostpicture "
    "onerror=RUN>\"></noscript><math><mtext><table><mglyph><style><img src=lostpicture onerror=\"RUN\">",
};

// Works on its own copy and replaces every occurrence. Case counts, so the four words must not be
// used in capitals for anything else in a fragment. With "1.other" as the part, 'cid:OTHER'
// becomes 'cid:1.other'.
inline std::string FillAttack(std::string html, const WebServer& web, const std::string& otherPart) {
    boost::replace_all(html, "WEB", web.Url());
    // Leaves a variable, a native call and a prompt, so that one blocked way doesn't hide another.
    // It has no double quote and no space, because fragments put it into quoted and unquoted
    // attributes alike.
    boost::replace_all(html, "RUN", "top.ran=1;top.callNative('ran');prompt('call:1','ran')");
    // Names the file in the working directory but doesn't create it; that is up to the test.
    boost::replace_all(html, "FILE", "file://" + std::filesystem::absolute("private.png").string());
    boost::replace_all(html, "OTHER", otherPart);
    return html;
}

inline void ExpectOnlyPicturesFetched(const WebServer& web) {
    using namespace testing;
    // Each() is true for an empty list, so picture3 has to be among the paths: it proves that the
    // mail was shown and its pictures were fetched.
    EXPECT_THAT(web.Paths(), AllOf(Contains("/picture3"), Each(HasSubstr("picture"))));
    // One fragment asks for the full referrer by a meta tag and on picture3 itself, and neither
    // may have an effect.
    EXPECT_THAT(web.Requests(), Each(AllOf(Not(HasSubstr("Cookie")), Not(HasSubstr("Referer")))));
}
