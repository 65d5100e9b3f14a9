#!/usr/bin/python3
"""Prints the lines that another program's library finds in the first vCard file and not in the second."""
import sys

import vobject


def lines_of(path):
    with open(path, newline="", encoding="utf-8") as file:
        card = vobject.readOne(file.read(), allowQP=True)
    return {(line.group, line.name, repr(line.value),
             str(sorted((name, sorted(values)) for name, values in line.params.items() if name not in ("VALUE", "CHARSET"))))
            for line in card.getChildren() if line.name != "VERSION"}


lost = lines_of(sys.argv[1]) - lines_of(sys.argv[2])
print(*lost, sep="\n", end="")
sys.exit(bool(lost))
