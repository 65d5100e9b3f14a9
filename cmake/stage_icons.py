#!/usr/bin/env python3
"""stage_icons.py LIST SET FOLDER: writes the icons that LIST names, from the folder SET, into FOLDER."""
import re
import sys
from pathlib import Path

GRID = 16
NO_STROKE_FROM = 24


def icon(source, size=GRID, stroke=None, color=None, turn=None, mirror=None):
    shapes = re.search(r"<svg[^>]*>(.*)</svg>", source.read_text(), re.S).group(1)
    shapes = re.sub(r"\s*\n\s*", "", shapes)
    paint = "@" + color if color else "currentColor"
    if stroke is None and int(size) < NO_STROKE_FROM and not source.stem.endswith("-fill"):
        stroke = "0.3"
    look = f'fill="{paint}"'
    if stroke:
        look += f' stroke="{paint}" stroke-width="{stroke}" stroke-linejoin="round" stroke-linecap="round"'
    if turn:
        look += f' transform="rotate({turn} {GRID // 2} {GRID // 2})"'
    elif mirror is not None:
        look += f' transform="matrix(-1 0 0 1 {GRID} 0)"'
    return (f'<svg xmlns="http://www.w3.org/2000/svg" width="{size}" height="{size}" viewBox="0 0 {GRID} {GRID}">'
            f"<g {look}>{shapes}</g></svg>\n")


def main(names, icon_set, folder):
    folder.mkdir(parents=True, exist_ok=True)
    for line in names.read_text().splitlines():
        if not line.strip() or line.startswith("#"):
            continue
        ours, theirs, *options = line.split()
        text = icon(icon_set / f"{theirs}.svg", **dict(option.partition("=")[::2] for option in options))
        target = folder / f"{ours}.svg"
        if not target.exists() or target.read_text() != text:
            target.write_text(text)


main(*map(Path, sys.argv[1:]))
