"""Parses cleaned mail with html5lib: nothing may be off the list or outside the wrapper.

    reparse.py CLEAN_MAILS            over random tag soup
    reparse.py CLEAN_MAILS FOLDER...  over the HTML of the mails in these folders; their words must stay, too
"""
import email
import json
import pathlib
import random
import re
import subprocess
import sys

import html5lib

TAGS = set("""a abbr acronym address area article aside b bdi big blockquote br caption center cite code col colgroup dd
    del dfn dir div dl dt em figcaption figure font footer h1 h2 h3 h4 h5 h6 header hr i img ins kbd li main map mark menu
    nav nobr ol p pre q rp rt ruby s samp section small span strike strong style sub sup table tbody td tfoot th thead time
    tr tt u ul var wbr""".split())
ATTRIBUTES = set("""align alt background bgcolor border bordercolor cellpadding cellspacing class clear color colspan compact
    coords data-quoted dir face frame headers height hidden href hspace id lang name noshade nowrap reversed rowspan rules
    scope shape size span src start style summary title type usemap valign value vspace width""".split())
PICTURE = r"https?://|cid:7\.|data:image/(png|jpe?g|gif|webp|bmp)"
ADDRESSES = {"href": r"https?://|mailto:|tel:|#", "src": PICTURE, "background": PICTURE}
UNSEEN = set("applet datalist iframe math noembed noframes script select style svg template textarea title".split())


def check_css(css, is_sheet):
    for address in re.findall(r'url\("([^"]*)"\)', css):
        assert re.match(PICTURE, address, re.I), address
    bare = re.sub(r'url\("[^"]*"\)|"[^"]*"', "", css)
    assert not re.search(r"(^|[;{])position:|url\(|expression\(|@import|\dvh|<|/\*", bare, re.I), css
    for selectors in re.findall(r"([^{}]+)\{", bare) if is_sheet else []:
        assert selectors.startswith("@media ") or all(
            re.match(r"\.zorvan-mail-7($|[.:#\[]| [^+~])", one) for one in selectors.split(",")), selectors


def check_body(body):
    # Inside what a reply puts around it.
    page = html5lib.parse(f"<!doctype html><div><blockquote>{body}<i></i></blockquote></div>", namespaceHTMLElements=False)
    assert [element.tag for element in page.find("body")] == ["div"], "it leaves the page's own elements"
    quote = page.find("body/div/blockquote")
    assert len(page.find("body/div")) == 1 and len(quote) == 2 and not quote[0].tail, "it leaves its wrapper"
    for element in quote[0].iter():
        assert element.tag in TAGS, element.tag
        for name, value in element.attrib.items():
            assert name in ATTRIBUTES, name
            assert re.match(ADDRESSES.get(name, ""), value, re.I), value
        check_css(element.get("style", ""), False)
        if element.tag == "style":
            check_css(element.text, True)


def letters(text):
    return re.sub(r"[\W_]", "", text)


def seen_letters(html):
    def texts(element):
        if isinstance(element.tag, str) and element.tag.split("}")[-1] not in UNSEEN:
            yield element.text or ""
            for child in element:
                yield from texts(child)
                yield child.tail or ""
    html = re.sub("[\x80-\x9f]", lambda control: control[0].encode("latin-1").decode("cp1252", "ignore"), html)
    return letters("".join(texts(html5lib.parse(html, namespaceHTMLElements=False))))


def soup(count):
    names = """a address b blockquote body button caption center col dd div dl dt font form frameset h1 h2 head html iframe
        li marquee math nobr noscript o:p object option p plaintext pre rt ruby script section select span style svg table
        td template textarea title tr ul xmp""".split()
    nesting = "li dd div address h1 h2 p object button marquee ruby rt table td a b o:p section ul".split()
    attributes = ["", "", "", " onclick=x()", ' href=" java\tscript:x()"', " src=file:///etc/passwd", " background=cid:a",
                  ' title="</style><script>x()</script>"', ' style="position:fixed;color:red;top:1\\76 h"', " type=cite"]
    scraps = ["word ", "<!--", "-->", "<![CDATA[", "]]>", "\0", "&lt;script&gt;", "<", '"', "<br>", "From: a<br>"]
    css = ["body", "html", "p", ".a", " ", ",", "~", "+", ">", "{", "}", "{color:red}", "{top:0}", ";", "(", ")", "[", "]",
           '"', "\\", "\\3c ", "/*", "*/", "@media x", "@import", "url(", "url(cid:a)", "\\75rl(x)", ":not(", "position:", "1"]
    dice = random.Random(1)

    def piece(tags):
        return dice.choice([f"<{dice.choice(tags)}{dice.choice(attributes)}>"] * 3 + [f"</{dice.choice(tags)}>", dice.choice(scraps)])
    for _ in range(count):
        yield "".join(piece(names) for _ in range(30))
        yield "".join(f"<{dice.choice(nesting)}>" for _ in range(12)) + "word"
        yield "<style>" + "".join(dice.choices(css, k=25)) + "</style>"


def mails(folders):
    for path in sorted(path for folder in folders for path in pathlib.Path(folder).iterdir()):
        for part in email.message_from_bytes(path.read_bytes()).walk():
            if part.get_content_type() == "text/html":
                yield part.get_payload(decode=True).decode("latin-1")


def main(program, *folders):
    sys.setrecursionlimit(10_000)
    sources = list(mails(folders) if folders else soup(1500))
    output = subprocess.run([program], input="".join(json.dumps(source) + "\n" for source in sources).encode(),
                            stdout=subprocess.PIPE, check=True).stdout.splitlines()
    faults = 0
    for source, result in zip(sources, map(json.loads, output), strict=True):
        try:
            check_body(result["body"])
            if folders:
                assert seen_letters(result["body"]) == letters(result["plain"]), "the plain text differs"
                assert seen_letters(source) == letters(result["plain"]), "its words have changed"
        except AssertionError as fault:
            faults += 1
            print(f"{fault}\n  of {source[:400]!r}\n  as {result['body'][:400]!r}")
    print(f"{faults} faults in {len(sources)} texts")
    return faults > 0


sys.exit(main(*sys.argv[1:]))
