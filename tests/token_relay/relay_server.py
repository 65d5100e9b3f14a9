"""A relay server: python3 relay_server.py PORT. Eight bytes tell where each connection shall go."""

import asyncio
import struct
import sys


async def pump(reader, writer):
    try:
        while data := await reader.read(1 << 16):
            writer.write(data)
            await writer.drain()
    except ConnectionError:
        pass
    writer.close()


async def serve(reader, writer):
    try:
        preamble = await reader.readexactly(8)
    except asyncio.IncompleteReadError:
        return  # somebody asked whether anyone is here
    address, port, _tag = struct.unpack("<IHH", preamble)
    host = ".".join(str(octet) for octet in struct.pack(">I", address))
    onward = await asyncio.open_connection(host, port)
    await asyncio.gather(pump(reader, onward[1]), pump(onward[0], writer))


async def main():
    server = await asyncio.start_server(serve, "127.0.0.1", int(sys.argv[1]))
    await server.serve_forever()


asyncio.run(main())
