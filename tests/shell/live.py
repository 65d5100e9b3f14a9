#!/usr/bin/python3 -B
"""Keeps the program open on a screen of its own, and does there what others tell it in Python.

As root, in one shell and then in others:

  build/dev/bundle/tests/sample_session --mails 10 /usr/bin/python3 -B tests/shell/live.py /tmp/sam
  echo 'open("Contract draft"); picture("/tmp/sam.png"); print(outline())' | tests/shell/live.py --tell /tmp/sam

Everything that a `Day` can do is there by its name, and `day` itself. Names that are given remain. "leave()" ends it."""

import argparse
import contextlib
import io
import pathlib
import signal
import socket
import sys
import tempfile
import traceback


def tell(path):
    with socket.socket(socket.AF_UNIX) as line:
        line.connect(path)
        line.sendall(sys.stdin.buffer.read())
        line.shutdown(socket.SHUT_WR)
        with line.makefile(errors="replace") as answer:
            sys.stdout.writelines(answer)


def answer(line, names):
    # Whoever asks may have gone.
    with contextlib.suppress(OSError), line, line.makefile("rw", errors="replace") as talk:
        said = io.StringIO()
        with contextlib.redirect_stdout(said):
            try:
                exec(talk.read(), names)
            except Exception:
                traceback.print_exc(limit=-3, file=said)
        talk.write(said.getvalue())


def serve(path):
    from day import HOME, Day, Server
    from person import xdotool
    from reader import Reader
    from screen import Screen

    signal.signal(signal.SIGTERM, lambda *_: sys.exit())
    with contextlib.ExitStack() as stack:
        def own(thing):
            return stack.enter_context(contextlib.closing(thing))

        day = own(Day(own(Screen()), own(Reader()), own(Server()), own(tempfile.TemporaryFile("w+", errors="replace"))))
        day.screen.wait_until_ready()
        day.start()
        names = {name: getattr(day, name) for name in dir(day) if name[0] != "_"} | {
            "day": day, "HOME": HOME, "xdotool": xdotool, "leave": sys.exit,
            "outline": lambda: "".join(f"Window {window.name!r}\n{window.outline(1)}" for window in day.windows()),
            "picture": lambda file: day.screen.ask("import", "-window", "root", file)}
        listener = own(socket.socket(socket.AF_UNIX))
        stack.callback(pathlib.Path(path).unlink)
        listener.bind(path)
        listener.listen()
        while True:
            answer(listener.accept()[0], names)


if __name__ == "__main__":
    parser = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter)
    parser.add_argument("--tell", action="store_true", help="what comes by standard input")
    parser.add_argument("socket")
    options = parser.parse_args()
    (tell if options.tell else serve)(options.socket)
