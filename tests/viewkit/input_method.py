"""An input method for tests, on the session bus that it is started in: it composes a syllable in each field that gets
the keyboard.

Writes the bus address and ends with its input.
"""
import asyncio
import os
import sys

from dbus_next import Variant
from dbus_next.aio import MessageBus
from dbus_next.service import ServiceInterface, method, signal

PATH = "/org/freedesktop/IBus"


class Portal(ServiceInterface):
    def __init__(self):
        super().__init__("org.freedesktop.IBus.Portal")

    @method()
    def CreateInputContext(self, name: "s") -> "o":
        return PATH + "/InputContext_1"


class InputContext(ServiceInterface):
    def __init__(self):
        super().__init__("org.freedesktop.IBus.InputContext")

    @method()
    def FocusIn(self):
        formats = Variant("(sa{sv}av)", ["IBusAttrList", {}, []])
        self.UpdatePreeditText(Variant("(sa{sv}sv)", ["IBusText", {}, "녕", formats]), 1, True)

    @method()
    def FocusOut(self):
        pass

    @method()
    def Reset(self):
        pass

    @method()
    def SetCapabilities(self, capabilities: "u"):
        pass

    @method()
    def SetCursorLocation(self, x: "i", y: "i", width: "i", height: "i"):
        pass

    @method()
    def SetCursorLocationRelative(self, x: "i", y: "i", width: "i", height: "i"):
        pass

    @signal()
    def UpdatePreeditText(self, text, caret, visible) -> "vub":
        return [text, caret, visible]


async def main():
    bus = await MessageBus().connect()
    bus.export(PATH, Portal())
    bus.export(PATH + "/InputContext_1", InputContext())
    await bus.request_name("org.freedesktop.portal.IBus")
    print(os.environ["DBUS_SESSION_BUS_ADDRESS"], flush=True)
    await asyncio.to_thread(sys.stdin.read)


asyncio.run(main())
