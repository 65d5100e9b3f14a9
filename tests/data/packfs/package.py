"""A second reader and writer of packages, sharing no code with the first. The tests exchange files with it.

package.py read FILE              prints what the package holds, after checking every byte that has a fixed meaning
package.py write FILE SLOTS       writes the entries given as JSON on standard input: [{"name", "meta", "ext", "hex"}]
"""
import json
import struct
import sys
import zlib

STORED = bytes(byte ^ 0xA6 for byte in range(256))  # how a byte lies on disk, and back
HEADER = struct.Struct("<I12sIHH")
SLOT = struct.Struct("<IIQ")
RECORD = struct.Struct("<IIIIIB3s")
FIRST_BLOCK = HEADER.size + 11
ZIPPED = (".png", ".jpg", ".zip", ".7z", ".gif", ".rar")


def is_zipped(name):
    return "." not in name or name[name.rindex("."):] in ZIPPED


def meta_text(name, meta, ext):
    return json.dumps({"f": name, "t": meta, "x": ext}, ensure_ascii=False).encode() + b"\0"


def read_record(data, offset, crc):
    size, reserved, stored, _, plain, kind, padding = RECORD.unpack_from(data, offset)
    text = data[offset + RECORD.size:offset + size]
    fields = json.loads(text[:-1])
    assert text == meta_text(fields["f"], fields["t"], fields["x"]), text
    assert crc == zlib.crc32(fields["f"].encode() + b"\0")
    assert (reserved, padding) == (0, b"\0\0\0")
    assert kind == (2 if is_zipped(fields["f"]) else 1)
    content = data[offset + size:offset + size + stored]
    assert len(content) == stored
    if kind == 2:
        content = zlib.decompress(content)
    assert len(content) == plain
    entry = {"name": fields["f"], "meta": fields["t"], "ext": fields["x"], "hex": content.hex()}
    return entry, size + stored


def read(path):
    data = open(path, "rb").read().translate(STORED)
    version, owner, magic, slots, reserved = HEADER.unpack_from(data)
    assert (version, owner, magic, reserved) == (10000, b"dorvel".ljust(12, b"\0"), 0x00640063, 0)
    entries, blocks, used = [], [], FIRST_BLOCK
    block = FIRST_BLOCK if len(data) > FIRST_BLOCK else 0
    while block:
        blocks.append(block)
        for crc, _, offset in SLOT.iter_unpack(data[block:block + slots * SLOT.size]):
            if offset:
                entry, size = read_record(data, offset, crc)
                entries.append(entry)
                used += size
        used += slots * SLOT.size + 8
        block, = struct.unpack_from("<Q", data, block + slots * SLOT.size)
    print(json.dumps({"entries": entries, "blocks": blocks, "dead": len(data) - used}))


def write(path, slots):
    entries = json.load(sys.stdin)
    block_size = slots * SLOT.size + 8
    blocks = -(-len(entries) // slots)
    index, records, offset = b"", b"", FIRST_BLOCK + blocks * block_size
    for number, entry in enumerate(entries):
        text = meta_text(entry["name"], entry["meta"], entry["ext"])
        content = plain = bytes.fromhex(entry["hex"])
        if is_zipped(entry["name"]):
            content = zlib.compress(plain)
        kind = 2 if is_zipped(entry["name"]) else 1
        record = RECORD.pack(RECORD.size + len(text), 0, len(content), 0, len(plain), kind, b"") + text + content
        index += SLOT.pack(zlib.crc32(entry["name"].encode() + b"\0"), 0, offset)
        records += record
        offset += len(record)
        if number % slots == slots - 1 or number == len(entries) - 1:
            index = index.ljust((number // slots + 1) * block_size - 8, b"\0")
            last = number == len(entries) - 1
            index += struct.pack("<Q", 0 if last else FIRST_BLOCK + len(index) + 8)
    header = HEADER.pack(10000, b"dorvel", 0x00640063, slots, 0) + bytes(11)
    open(path, "wb").write((header + index + records).translate(STORED))


if sys.argv[1] == "read":
    read(sys.argv[2])
else:
    write(sys.argv[2], int(sys.argv[3]))
