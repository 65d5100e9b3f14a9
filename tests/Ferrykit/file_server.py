"""A file server: python3 file_server.py PORT. It reads the messages by itself and sends its own in pieces that end
anywhere, even within a frame's length. Whoever breaks the rules is cut off."""

import asyncio
import random
import struct
import sys

files = {}


def read_varint(data, at):
    value = shift = 0
    while True:
        value |= (data[at] & 127) << shift
        shift += 7
        at += 1
        if data[at - 1] < 128:
            return value, at


def read_message(data):
    """Lists the fields by number: numbers as they are, everything else as bytes."""
    fields = {}
    at = 0
    while at < len(data):
        key, at = read_varint(data, at)
        value, at = read_varint(data, at)
        if key & 7 == 2:
            end = at + value
            value, at = data[at:end], end
        fields.setdefault(key >> 3, []).append(value)
    return fields


def varint(value):
    return bytes([value]) if value < 128 else bytes([value & 127 | 128]) + varint(value >> 7)


def message(**fields):
    """message(_1=b"text", _2=3)"""
    data = b""
    for name, value in fields.items():
        number = int(name[1:])
        if isinstance(value, bytes):
            data += varint(number << 3 | 2) + varint(len(value)) + value
        else:
            data += varint(number << 3) + varint(value)
    return data


async def read_frame(reader):
    (length,) = struct.unpack("<I", await reader.readexactly(4))
    frame = await reader.readexactly(length)
    return frame[0], read_message(frame[1:])


async def send_frame(writer, kind, body):
    frame = struct.pack("<IB", len(body) + 1, kind) + body
    while frame:
        cut = random.randint(1, 7 if len(frame) < 100 else len(frame))
        writer.write(frame[:cut])
        await writer.drain()
        await asyncio.sleep(0)
        frame = frame[cut:]


async def take_parts(reader, writer, kind, key, count):
    content = b""
    for index in range(count):
        got, part = await read_frame(reader)
        assert got == kind and part[1] == [key] and part[2] == [index], (got, index)
        content += part[3][0]
        assert len(part[3][0]) == 4096 or index == count - 1
        await send_frame(writer, kind, message(_1=key, _2=index, _9=b"newer servers say more"))
    return content


async def serve(reader, writer):
    kind, request = await read_frame(reader)
    assert request[1] == ["Ämilie".encode()]
    if kind == 2:
        assert request[3] == [0]
        await send_frame(writer, 3, message(_1=files[request[2][0]]))
    elif kind == 3:
        key = request[7][0]
        assert request[2] == [key] and request[4] == [0] and request[5] == [b"jpg"]
        known = key in files
        await send_frame(writer, 5, message(_1=key, _2=b"", _3=int(known)))
        if not known:
            files[key] = await take_parts(reader, writer, 4, key, request[9][0])
    elif kind == 16:
        key = request[2][0]
        assert len(key) == 32
        await send_frame(writer, 16, message(_1=key, _2=0))
        for item in read_message(await take_parts(reader, writer, 17, key, request[3][0]))[1]:
            name, content = (read_message(item)[number][0] for number in (1, 2))
            files[name] = content
    await reader.read()  # until the client ends the connection


async def serve_safely(reader, writer):
    try:
        await serve(reader, writer)
    except (asyncio.IncompleteReadError, ConnectionError):
        pass
    finally:
        writer.close()


async def main():
    server = await asyncio.start_server(serve_safely, "127.0.0.1", int(sys.argv[1]))
    await server.serve_forever()


asyncio.run(main())
