"""A desktop's status bar for tests, on the session bus that it is started in.

Writes the bus address, then a line for each item that comes; reads "click" or "menu", which happens to the last
item, and ends with its input. With the argument "dark" the desktop prefers that look.
"""
import asyncio
import os
import sys

from dbus_next import Variant
from dbus_next.aio import MessageBus
from dbus_next.service import PropertyAccess, ServiceInterface, dbus_property, method, signal


class Watcher(ServiceInterface):
    def __init__(self):
        super().__init__("org.kde.StatusNotifierWatcher")
        self.items = []

    @method()
    def RegisterStatusNotifierItem(self, service: "s"):
        self.items.append(service)
        print("item", flush=True)

    @method()
    def RegisterStatusNotifierHost(self, service: "s"):
        pass

    @dbus_property(access=PropertyAccess.READ)
    def RegisteredStatusNotifierItems(self) -> "as":
        return self.items

    @dbus_property(access=PropertyAccess.READ)
    def IsStatusNotifierHostRegistered(self) -> "b":
        return True

    @dbus_property(access=PropertyAccess.READ)
    def ProtocolVersion(self) -> "i":
        return 0

    @signal()
    def StatusNotifierHostRegistered(self):
        pass


class DarkDesktop(ServiceInterface):
    def __init__(self):
        super().__init__("org.freedesktop.portal.Settings")

    @method()
    def Read(self, group: "s", key: "s") -> "v":
        return Variant("v", Variant("u", int((group, key) == ("org.freedesktop.appearance", "color-scheme"))))


async def main():
    bus = await MessageBus().connect()
    watcher = Watcher()
    bus.export("/StatusNotifierWatcher", watcher)
    await bus.request_name("org.kde.StatusNotifierWatcher")
    if "dark" in sys.argv:
        bus.export("/org/freedesktop/portal/desktop", DarkDesktop())
        await bus.request_name("org.freedesktop.portal.Desktop")
    print(os.environ["DBUS_SESSION_BUS_ADDRESS"], flush=True)
    while line := await asyncio.to_thread(sys.stdin.readline):
        service, path = watcher.items[-1], "/StatusNotifierItem"
        item = bus.get_proxy_object(service, path, await bus.introspect(service, path))
        actions = item.get_interface("org.kde.StatusNotifierItem")
        await (actions.call_context_menu if line == "menu\n" else actions.call_activate)(0, 0)


asyncio.run(main())
