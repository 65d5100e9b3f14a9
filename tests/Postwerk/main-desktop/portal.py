"""A desktop's screenshot portal for tests, on the session bus that it is started in.

Writes the bus address, and "back" when it has its name again. Each line that it reads is what becomes of one request:
"picture PATH", "cancel", "refuse" or "vanish". It ends with its input.
"""
import asyncio
import os
import pathlib
import sys

from dbus_next import Message, Variant
from dbus_next.aio import MessageBus

NAME = "org.freedesktop.portal.Desktop"


async def serve(bus, call, order):
    word, _, path = order.strip().partition(" ")
    options = call.body[1]
    if word == "refuse" or not options["interactive"].value:
        return await bus.send(Message.new_error(call, "org.freedesktop.DBus.Error.UnknownMethod", "no such interface"))
    request = f"{call.path}/request/{call.sender[1:].replace('.', '_')}/{options['handle_token'].value}"
    if word != "vanish":  # before the reply, as a quick portal may
        body = [0, {"uri": Variant("s", pathlib.Path(path).as_uri())}] if word == "picture" else [1, {}]
        await bus.send(Message.new_signal(request, "org.freedesktop.portal.Request", "Response", "ua{sv}", body))
    await bus.send(Message.new_method_return(call, "o", [request]))
    if word == "vanish":
        await bus.release_name(NAME)
        await bus.request_name(NAME)
        print("back", flush=True)


async def main():
    bus = await MessageBus().connect()
    calls = asyncio.Queue()
    bus.add_message_handler(lambda message: message.member == "Screenshot" and not calls.put_nowait(message))
    await bus.request_name(NAME)
    print(os.environ["DBUS_SESSION_BUS_ADDRESS"], flush=True)
    while order := await asyncio.to_thread(sys.stdin.readline):
        await serve(bus, await calls.get(), order)


asyncio.run(main())
