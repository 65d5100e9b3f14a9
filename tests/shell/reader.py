"""What a screen reader learns of the program: its windows and their controls, by role and name."""

import asyncio
import contextlib
import dataclasses
import os
import pathlib
import subprocess

from dbus_next import Message, MessageType
from dbus_next.aio import MessageBus

ACCESSIBLE = "org.a11y.atspi.Accessible"
REGISTRY = "org.a11y.atspi.Registry"
ROOT = "/org/a11y/atspi/accessible/root"
STATES = {"active": 1, "checked": 4, "enabled": 8, "focused": 12, "selected": 23, "visible": 30}
TOLD_BY_NAME = ("check box", "label", "list item", "menu bar", "menu item", "tree")


class Gone(Exception):
    """The control, or the whole program, went while it was asked."""


@dataclasses.dataclass
class Control:
    path: str
    role: str
    name: str
    states: set
    children: list

    def all(self):
        yield self
        for child in self.children:
            yield from child.all()

    def outline(self, depth=0):
        told = bool(self.name) or self.role not in ("filler", "frame", "panel")
        states = " ".join(sorted(self.states - {"visible"} ^ {"enabled"})).replace("enabled", "disabled")
        line = f"{'  ' * depth}{self.role}: {self.name!r} {states}\n" if told else ""
        return line + "".join(child.outline(depth + told) for child in self.children)


class Reader:
    """A session bus for the programs that this process starts from now on. It is their accessibility bus too."""

    def __init__(self):
        configuration = pathlib.Path(__file__).with_name("bus.conf")
        self.daemon = subprocess.Popen(["dbus-daemon", f"--config-file={configuration}", "--print-address"],
                                       stdout=subprocess.PIPE, stderr=subprocess.DEVNULL, text=True)
        with self.daemon.stdout as pipe:
            self.address = pipe.readline().strip()
        os.environ.update(DBUS_SESSION_BUS_ADDRESS=self.address, QT_LINUX_ACCESSIBILITY_ALWAYS_ON="1")
        os.environ["QTWEBENGINE_ENABLE_LINUX_ACCESSIBILITY"] = "1"
        os.environ.pop("AT_SPI_BUS_ADDRESS", None)
        self.loop = asyncio.new_event_loop()
        self.program = None
        self.focused = None
        self.line = asyncio.Semaphore(32)  # the D-Bus module gives up when its socket is full
        self._run(self._connect())

    def close(self):
        self.bus.disconnect()
        self.loop.close()
        self.daemon.terminate()
        self.daemon.wait()

    def attach(self):
        """Turns to the client of the bus that has controls to tell of, if it has come."""
        self.program = self.focused = None
        for name in self._run(self._call("/", "org.freedesktop.DBus", "ListNames", to="org.freedesktop.DBus")):
            if name.startswith(":"):
                with contextlib.suppress(Gone):
                    self._run(self._call(ROOT, ACCESSIBLE, "GetRoleName", to=name))
                    self.program = name
                    self.bus.send(Message.new_signal("/org/a11y/atspi/registry", REGISTRY,
                                                     "EventListenerDeregistered", "ss", ["", ""]))
                    return True
        return False

    def windows(self, wanted=lambda title: True):
        """The visible windows, with all that is visible in them."""
        paths = [path for _, path in self._run(self._call(ROOT, ACCESSIBLE, "GetChildren"))]
        found = (self._run(self._read(path)) for path in paths if wanted(self._run(self._property(path, "Name"))))
        return [window for window in found if window]

    def menu_item(self):
        """The one that has the keyboard. Qt counts no menu among the windows."""
        self._run(self._call(ROOT, ACCESSIBLE, "GetRoleName"))  # the news come before the answer
        item = self.focused and self._run(self._read(self.focused))
        return item if item and item.role == "menu item" else None

    def text(self, control):
        return self._run(self._call(control.path, "org.a11y.atspi.Text", "GetText", "ii", 0, -1))

    def place(self, control):
        """Left, top, width and height on the screen."""
        return self._run(self._call(control.path, "org.a11y.atspi.Component", "GetExtents", "u", 0))

    async def _connect(self):
        self.bus = await MessageBus(self.address).connect()
        self.bus.add_message_handler(self._hear)
        await self.bus.request_name("org.a11y.Bus")
        await self.bus.request_name(REGISTRY)
        await self.bus.call(Message("org.freedesktop.DBus", "/", "org.freedesktop.DBus", "AddMatch",
                                    signature="s", body=["member='Focus'"]))

    def _hear(self, message):
        if message.member == "Focus":
            self.focused = message.path
        elif message.member == "GetAddress":
            return Message.new_method_return(message, "s", [self.address])
        elif message.member == "GetRegisteredEvents":
            # While somebody listens, Qt holds back every key to offer it to the reader first. So we listen only
            # until the program is there: it goes on telling of the focus, and takes keys as it does for everyone.
            return Message.new_method_return(message, "a(ss)", [[] if self.program else [["", "focus:"]]])
        return None

    def _run(self, question):
        return self.loop.run_until_complete(asyncio.wait_for(question, 60))

    async def _call(self, path, interface, member, signature="", *body, to=None):
        async with self.line:
            reply = await self.bus.call(Message(to or self.program, path, interface, member,
                                                signature=signature, body=list(body)))
        if reply.message_type == MessageType.ERROR:
            raise Gone(reply.body)
        return reply.body[0]

    async def _property(self, path, name):
        return (await self._call(path, "org.freedesktop.DBus.Properties", "Get", "ss", ACCESSIBLE, name)).value

    async def _children(self, path):
        children = await self._call(path, ACCESSIBLE, "GetChildren")
        return [control for control in await asyncio.gather(*(self._read(child) for _, child in children)) if control]

    async def _read(self, path):
        try:
            bits = (await self._call(path, ACCESSIBLE, "GetState"))[0]
            states = {state for state, bit in STATES.items() if bits >> bit & 1}
            if "visible" not in states:
                return None
            role, name = await asyncio.gather(self._call(path, ACCESSIBLE, "GetRoleName"), self._property(path, "Name"))
            return Control(path, role, name, states, [] if role in TOLD_BY_NAME else await self._children(path))
        except Gone:
            return None
