"""Prints the password of an "account.json", deciphered without any code of the program."""
import json
import struct
import sys

account = json.loads(open(sys.argv[1], "rb").read().decode("utf-8", "surrogateescape"))
cipher, address = (account[name].encode("utf-8", "surrogateescape") for name in ("pwd", "email"))
key = struct.unpack("<4I", address[:16].ljust(16, b"\0"))
words = list(struct.unpack(f"<{len(cipher) // 4}I", cipher))
for turn in range(6 + 52 // len(words), 0, -1):
    total = turn * 0x9E3779B9 & 0xFFFFFFFF
    for at in reversed(range(len(words))):
        before, after = words[at - 1], words[(at + 1) % len(words)]
        shifted = (before >> 5 ^ after << 2) + (after >> 3 ^ before << 4)
        keyed = (total ^ after) + (key[at & 3 ^ total >> 2 & 3] ^ before)
        words[at] = words[at] - (shifted ^ keyed) & 0xFFFFFFFF
sys.stdout.buffer.write(struct.pack(f"<{len(words)}I", *words)[:words[-1]])
