"""A desktop's notification server for tests, on the session bus that it is started in.

Writes the bus address, then one line for each notification; reads lines like "click 3" and ends with its input.
"""
import asyncio
import os
import sys

from dbus_next.aio import MessageBus
from dbus_next.service import ServiceInterface, method, signal


class Server(ServiceInterface):
    def __init__(self):
        super().__init__("org.freedesktop.Notifications")
        self.count = 0

    @method()
    def GetCapabilities(self) -> "as":
        return ["body", "body-markup", "actions"]

    @method()
    def Notify(self, app: "s", replaces: "u", icon: "s", summary: "s", body: "s", actions: "as", hints: "a{sv}",
               timeout: "i") -> "u":
        number = replaces
        if not number:
            self.count += 1
            number = self.count
        shown = {name: hint.value for name, hint in hints.items()}
        picture = shown.pop("image-data", None)
        if picture:
            shown["picture"] = picture[:2] + [len(picture[6])]
        print(number, app, summary, body.replace("\n", "/"), actions, sorted(shown.items()), timeout, sep="|", flush=True)
        return number

    @signal()
    def ActionInvoked(self, number, action) -> "us":
        return [number, action]

    @signal()
    def NotificationClosed(self, number, reason) -> "uu":
        return [number, reason]


async def main():
    bus = await MessageBus().connect()
    server = Server()
    bus.export("/org/freedesktop/Notifications", server)
    await bus.request_name("org.freedesktop.Notifications")
    print(os.environ["DBUS_SESSION_BUS_ADDRESS"], flush=True)
    while line := await asyncio.to_thread(sys.stdin.readline):
        number = int(line.split()[1])
        server.ActionInvoked(number, "default")
        server.NotificationClosed(number, 2)


asyncio.run(main())
