"""Draws the map of the program's rooms, and fails on an include against the direction of its arrows."""
import pathlib
import re
import sys

# What each room may include; where rooms lie in one another, the innermost counts. The plug-ins and frameworks that
# are not named here may use the foundation only.
FOUNDATION = {"kernel", "DllUIWrapper/helper", "DllUIWrapper/loop", "platform/json11"}
MAP = {
    "kernel": {"DllUIWrapper/helper"},
    "platform/json11": set(),
    "platform/viewkit": {"kernel"},
    "DllUIWrapper/helper": {"kernel", "platform/json11", "platform/viewkit/Types.h", "packfs", "LinguaPack"},
    "DllUIWrapper/loop": {"DllUIWrapper/helper"},
    "DllUIWrapper": FOUNDATION | {"platform/viewkit", "ZorvanPlugin"},
    "LinguaPack": FOUNDATION | {"platform/viewkit", "DllUIWrapper"},
    "platform/categories": FOUNDATION,
    "platform/mxrecord": FOUNDATION,
    "platform/oauth": FOUNDATION | {"DllUIWrapper", "platform/mailwire/record", "platform/mailwire/Records.h"},
    "OrmLib": FOUNDATION | {"platform/sqlite-icu"},
    "Postwerk": FOUNDATION | {"DllUIWrapper", "platform/viewkit", "platform/mailwire", "LinguaPack", "OrmLib",
                              "RichComposer/RichComposer.h", "RichComposer/EMailEditorCmdUtlis.h",
                              "platform/mxrecord/IMxRecordLib.h", "platform/oauth/IGMailoAuthLib.h",
                              "token_relay/ITokenPluginLib.h", "FaceFetch/IFaceFetch.h",
                              "CloudFile/ICloudFile.h", "CloudFile/StoreSettings.h",
                              "ScriptAddinLoader", "VCalendarLib", "libvcard", "platform/templates",
                              "platform/categories/IEMailCategoryLib.h", "platform/quote/EMailHtmlLib.h"},
    "CloudFile": FOUNDATION | {"DllUIWrapper", "platform/viewkit", "OrmLib"},
    "FaceFetch": FOUNDATION | {"DllUIWrapper", "platform/viewkit", "platform/webwire/IHttpDownloader.h"},
    "platform/webwire": FOUNDATION,
    "RichComposer": FOUNDATION | {"DllUIWrapper", "platform/viewkit"},
    "host": FOUNDATION | {"DllUIWrapper", "platform/viewkit", "Postwerk/app"},
}
# The floors of the mail module, from the ground up: a folder includes its own floor and what stands below it. Every
# folder named "ui" stands on the floor of the windows.
FLOORS = [
    {"context", "config", "notify", "theme", "helper", "jsplugin", "email/protocol"},
    {"email/store", "calendar/store", "addrbook/store", "account"},
    {"email/model", "calendar/model", "addrbook/model", "avatar"},
    {"email/sync", "calendar/sync"},
    {"email/send", "calendar/send"},
    {"email/page", "calendar/page"},
    {"ui", "main", "setting", "desktop"},
    {"app", "Plugin.cpp"},
]
# Libraries that only one room knows, so that they can change without the others noticing.
OWNED = {
    r"Q[A-Za-z]+(/.*)?": "platform/viewkit",
    r"(gmime|gnutls)/.*": "platform/mailwire",
    r"curl/.*": ("platform/mailwire", "platform/oauth", "platform/webwire"),
    r"ares\.h": "platform/mxrecord",
    r"ctemplate/.*": "platform/templates",
    r"sqlite3\.h": ("OrmLib/sqlite3", "platform/sqlite-icu"),
}
INCLUDE = re.compile(r'^#include ["<]([^">]+)[">]', re.M)


def lies_in(path, folders):
    return any(path == folder or path.startswith(folder + "/") for folder in folders)


def floor_of(path):
    path = "ui" if "/ui/" in path else path.removeprefix("Postwerk/")
    return next((floor for floor, folders in enumerate(FLOORS) if lies_in(path, folders)), None)


def find_faults(top):
    for file in sorted(top.rglob("*")):
        path = file.relative_to(top).as_posix()
        if file.suffix not in (".h", ".cpp") or path.startswith(("tests/", "bench/", "build/")):
            continue
        rooms = [room for room in MAP if lies_in(path, [room])]
        room = max(rooms, key=len, default=path.split("/")[0])
        if room == "Postwerk" and floor_of(path) is None:
            yield f"{path} stands on no floor"
            continue
        for name in INCLUDE.findall(file.read_text()):
            owner = next((owner for pattern, owner in OWNED.items() if re.fullmatch(pattern, name)), None)
            if owner and not lies_in(path, [owner] if isinstance(owner, str) else owner):
                yield f"{path} includes {name}, which belongs to {owner}"
            if name.endswith(".h") and (top / name).parent.is_dir() and "/" in name and not name.endswith(".pb.h") \
                    and not (top / name).exists():
                yield f"{path} includes {name}, which is not there"
            if (top / name).exists() and not lies_in(name, [room, *MAP.get(room, FOUNDATION)]):
                yield f"{path} includes {name}, against the map"
            if room == "Postwerk" and name.startswith("Postwerk/") and (floor_of(name) or 0) > floor_of(path):
                yield f"{path} includes {name}, which stands above it"


faults = list(find_faults(pathlib.Path(sys.argv[1])))
print("\n".join(faults))
sys.exit(bool(faults))
