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
    "OrmLib": FOUNDATION | {"platform/sqlite-icu"},
    "Postwerk": FOUNDATION | {"DllUIWrapper", "platform/viewkit", "platform/mailwire", "LinguaPack", "OrmLib",
                              "ScriptAddinLoader", "VCalendarLib", "libvcard"},
    "host": FOUNDATION | {"Postwerk"},
}
# Libraries that only one room knows, so that they can change without the others noticing.
OWNED = {
    r"Q[A-Za-z]+(/.*)?": "platform/viewkit",
    r"(libetpan|gmime|curl|gnutls)/.*": "platform/mailwire",
    r"sqlite3\.h": ("OrmLib/sqlite3", "platform/sqlite-icu"),
}
INCLUDE = re.compile(r'^#include ["<]([^">]+)[">]', re.M)


def lies_in(path, folders):
    return any(path == folder or path.startswith(folder + "/") for folder in folders)


def find_faults(top):
    for file in sorted(top.rglob("*")):
        path = file.relative_to(top).as_posix()
        if file.suffix not in (".h", ".cpp") or path.startswith(("tests/", "bench/", "build/")):
            continue
        rooms = [room for room in MAP if lies_in(path, [room])]
        room = max(rooms, key=len, default=path.split("/")[0])
        for name in INCLUDE.findall(file.read_text()):
            owner = next((owner for pattern, owner in OWNED.items() if re.fullmatch(pattern, name)), None)
            if owner and not lies_in(path, [owner] if isinstance(owner, str) else owner):
                yield f"{path} includes {name}, which belongs to {owner}"
            if (top / name).exists() and not lies_in(name, [room, *MAP.get(room, FOUNDATION)]):
                yield f"{path} includes {name}, against the map"


faults = list(find_faults(pathlib.Path(sys.argv[1])))
print("\n".join(faults))
sys.exit(bool(faults))
