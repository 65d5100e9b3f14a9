"""Fails on a name that code, a layout or a page asks for and the resources lack: a text, control, layout, picture,
style or variable of the look. It sees what is written out as a literal."""
import collections
import pathlib
import re
import sys
from xml.etree import ElementTree

ROOT = pathlib.Path(sys.argv[1])
UI = ROOT / "resources/ui"
TEXT_ATTRIBUTES = ("text", "hint", "tip", "label", "empty")
# What gives an id away as a programmer's word: a_b, aB, doubled blanks, arrows made of signs, a blank before a stop.
NO_GOOD_ENGLISH = re.compile(r"\w_\w|[a-z][A-Z]|  |>>|<<|->|\w [,.:;!?](?!\.)|[^\x00-\u2fff]")
# One word for one thing, the familiar address, and the signs of Chinese print.
NO_GOOD_CHINESE = re.compile(r"约会|您|[\u4e00-\u9fff][:?!,;]")
# Names of products and protocols are the same in every language.
UNTRANSLATED = re.compile(r"Zorvan|Google|Gmail|Hotmail|Yahoo|iCloud|Outlook|[A-Z]{3,4}")
LITERAL = r'"((?:[^"\\\n]|\\.)*)"'
NAME = r'"([\w.]+)"'

faults = set()


def report(path, text):
    faults.add(f"{path.relative_to(ROOT)}: {text}")


def read_texts(language):
    path = ROOT / f"resources/language/language.fs/{language}.xml"
    texts = {}
    for entry in ElementTree.parse(path).iter("string"):
        text_id, value = entry.get("id"), entry.get("value")
        if text_id in texts:
            report(path, f'"{text_id}" is there twice')
        texts[text_id] = value
        if set(re.findall(r"%\d%", text_id)) - set(re.findall(r"%\d%", value)):
            report(path, f'"{text_id}" loses a placeholder')
    return texts


def sources():
    skipped = {"build", "tests", "bench", "resources"}
    for folder in ROOT.iterdir():
        if folder.is_dir() and folder.name not in skipped and not folder.name.startswith("."):
            yield from (path for path in folder.rglob("*") if path.suffix in (".cpp", ".h"))


def arguments_of(calls, code, pattern=NAME):
    """The literals that are the whole first argument of these calls, also as the two sides of a condition."""
    for found in re.finditer(rf'\b(?:{calls})\(\s*(?:[^"();,]*(?:\(\))?\s*\?\s*{pattern}\s*:\s*)?{pattern}\s*[,)]', code):
        yield from filter(None, found.groups())


english, chinese = read_texts("en"), read_texts("cn")
look = ElementTree.parse(UI / "look.xml").getroot()
styles, colors, fonts = ({entry.get("name") for entry in look.iter(tag)} for tag in ("style", "color", "font"))
pictures = {path.stem for path in UI.glob("image/*")}
pictures |= set(re.findall(r"^([\w.]+) ", (UI / "icons.txt").read_text(), re.M))
layouts = {path.relative_to(UI).as_posix(): ElementTree.parse(path) for path in UI.rglob("*.xml") if path.name != "look.xml"}
controls = {name: {element.get("name") for element in tree.iter()} for name, tree in layouts.items()}
for name, tree in layouts.items():
    controls[name].update(*(controls.get(included.get("layout"), ()) for included in tree.iter("include")))


def check_text(path, text_id):
    if not re.search(r"[A-Za-z]{2}", text_id) or UNTRANSLATED.fullmatch(text_id):
        return
    if text_id not in chinese:
        report(path, f'"{text_id}" has no text in "cn"')
    if text_id not in english and NO_GOOD_ENGLISH.search(text_id):
        report(path, f'"{text_id}" needs good words in "en"')


def check_names(path, kind, names, known):
    for name in names:
        if name and name not in known:
            report(path, f'no {kind} "{name}"')


def check_layout(path, tree):
    for element in tree.iter():
        for attribute in TEXT_ATTRIBUTES:
            check_text(path, element.get(attribute, ""))
        check_names(path, "picture", map(element.get, ("image", "icon", "empty_image")), pictures)
        check_names(path, "style", [element.get("style")], styles)
        check_names(path, "layout", map(element.get, ("cell", "row")), layouts)
        if element.tag == "button" and element.get("image") and not any(map(element.get, ("text", "tip", "label"))):
            report(path, f'the icon button "{element.get("name")}" has no tip')
    check_spoken_names(path, tree)


def check_spoken_names(path, tree):
    """A screen reader needs a name for each field and list. A text right before a field is one."""
    before = None
    for element in tree.iter():
        named = any(map(element.get, ("label", "tip", "hint")))
        if element.tag in ("table", "list", "grid", "browser") and not named or \
                element.tag in ("edit", "richedit", "choice") and not named and before != "text":
            report(path, f'"{element.get("name")}" needs a label')
        if len(element) == 0 and element.tag != "panel":
            before = element.tag


def check_code(path, code, own_layouts):
    for text_id in arguments_of("GetMText|TextOfId|TextWith|Confirm|Inform", code, LITERAL):
        check_text(path, text_id.replace('\\"', '"').replace("\\n", "\n").replace("\\r", "\r"))
    check_names(path, "picture", arguments_of("SetResourceDrawable|LoadResourceDrawable|SetAvatarRes|Picture", code), pictures)
    check_names(path, "picture", re.findall(r'"((?:icon|mark)_[a-z_]+[a-z])"', code), pictures.union(*controls.values()))
    check_names(path, "style", arguments_of("SetStyle|ChangeStyle|SetBackgroundResource", code), styles)
    # Code that names no layout works on one that it is handed.
    known = set().union(*(controls[name] for name in own_layouts or controls))
    check_names(path, "control", arguments_of("FindControl|FindChild", code), known)


def check_page(path):
    variables = colors | pictures | {"font_" + name for name in fonts} | {"scheme", "font_family"}
    check_names(path, "variable", re.findall(r"var\(--([\w-]+)\)", pages[path]), variables | page_variables)


for name, tree in layouts.items():
    check_layout(UI / name, tree)

# A class's header and body count as one.
code = {path: re.sub(r"(?m)(^|\s)// .*", "", path.read_text()) for path in sources()}
named = collections.defaultdict(set)
for path, text in code.items():
    named[path.with_suffix("")] |= set(re.findall(r'"([\w/]+\.xml)"', text)) & layouts.keys()
    check_names(path, "layout", re.findall(r'"(\w+/[\w/]+\.xml|\w+_(?:form|cell)\.xml)"', text), layouts)
for path, text in code.items():
    check_code(path, text, named[path.with_suffix("")])

# Ids that code keeps in tables are known only by their entries.
for text_id in chinese:
    check_text(ROOT / "resources/language/language.fs/cn.xml", text_id)
for text_id in english:
    check_text(ROOT / "resources/language/language.fs/en.xml", text_id)

pages = {path: path.read_text() for path in ROOT.glob("resources/*.fs/**/*")
         if path.is_file() and path.suffix in (".css", ".html", ".js", ".tpl")}
page_variables = set(re.findall(r"""--([\w-]+)(?::|['"])""", "".join(pages.values())))
for path in pages:
    check_page(path)
for path, text in pages.items() | {(ROOT / "resources/language/language.fs/cn.xml", "\n".join(chinese.values()))}:
    for found in NO_GOOD_CHINESE.findall(text):
        report(path, f'"{found}" is no good Chinese')

print("\n".join(sorted(faults)))
sys.exit(1 if faults else 0)
