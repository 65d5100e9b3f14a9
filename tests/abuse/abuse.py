#!/usr/bin/env python3
"""Uses the whole program at random on a screen of its own, while mail arrives and the servers come and go.

It is no test of ./test. Run it as root in a sample session:

  build/dev/bundle/tests/sample_session --mails 50000 --also kim@example.org tests/abuse/abuse.py FOLDER

It prints crashes, stalls and each minute's memory, threads and descriptors. At the end it compares what is stored
with the servers. It fails after a crash, a stall, an exception or a difference. FOLDER gets what was done, what the
program said, and pictures and stacks of each fault. A seed repeats the dice, but not the program's timing."""

import argparse
import contextlib
import json
import os
import random
import re
import shutil
import signal
import subprocess
import sys
import time
from pathlib import Path

HERE = Path(__file__).resolve().parent
sys.dont_write_bytecode = True
sys.path.append(str(HERE.parent / "shell"))

import books
from desk import Desk
from monkey import Monkey
from screen import Screen, wait_for
from weather import Weather

DATA = Path.home() / ".local/share/Zorvan"
COMPLAINT = re.compile(r"^A task has failed|^viewkit: |Sanitizer|runtime error")
# Without keys and menus of its own, the window manager starts no programs.
MANAGER_SETTINGS = """<openbox_config xmlns="http://openbox.org/3.4/rc"><keyboard/><mouse><context name="Client">
<mousebind button="Left" action="Press"><action name="Focus"/><action name="Raise"/></mousebind>
</context></mouse></openbox_config>"""


def spare_the_books():
    """A mail that is removed from this computer alone is still at the server, so nobody may choose that here."""
    resources = Path(os.environ["ZORVAN"]).parent / "Resources"
    original = resources.resolve()
    resources.unlink()
    shutil.copytree(original, resources)
    menu = resources / "ui/menu/single_email_menu.xml"
    text, count = re.subn(r".*Remove from this computer.*\n", "", menu.read_text())
    assert count == 1
    menu.write_text(text)


class Session:
    def __init__(self, options):
        self.options, self.folder = options, options.folder
        self.begin, self.faults, self.deeds, self.longest_wait = time.monotonic(), 0, 0, 0
        self.diary = open(self.folder / "diary", "w", buffering=1)
        self.output = open(self.folder / "output", "w")
        self.said = open(self.folder / "output", errors="replace")
        self.desk, self.program, self.main = Desk(), None, None
        self.monkey = Monkey(self.desk, random.Random(options.seed))
        self.weather = Weather(DATA, random.Random(options.seed), self.note)

    def note(self, text, aloud=False):
        line = f"{time.monotonic() - self.begin:7.1f} {text}"
        print(line, file=self.diary)
        if aloud:
            print(line, flush=True)

    def launch(self):
        return subprocess.Popen([sys.executable, HERE / "cage.py", os.environ["ZORVAN"]], stdout=self.output,
                                stderr=self.output, start_new_session=True)

    def picture(self, name):
        subprocess.run(["import", "-silent", "-window", "root", self.folder / f"{name}.png"])

    def fault(self, text, *debugged):
        self.faults += 1
        self.note(f"FAULT {self.faults}: {text}", aloud=True)
        if debugged:
            with open(self.folder / f"fault{self.faults}.txt", "w") as stacks:
                subprocess.run(["gdb", "-batch", "-ex", "bt 80", "-ex", "thread apply all bt 25", *debugged],
                               stdout=stacks, stderr=stacks)
        self.picture(f"fault{self.faults}")

    def measure(self):
        if self.program.poll() is not None:
            return
        process = Path(f"/proc/{self.program.pid}")
        status = dict(line.split(":", 1) for line in (process / "status").read_text().splitlines())
        if "VmRSS" in status:
            children = Screen.ask("ps", "-o", "rss=", "-s", str(self.program.pid)).split()
            self.note(f"{int(status['VmRSS'].split()[0]) // 1024} MB ({sum(map(int, children)) // 1024} with its "
                      f"{len(children) - 1} helpers), {int(status['Threads'])} threads, "
                      f"{len(os.listdir(process / 'fd'))} descriptors, {len(self.desk.windows())} windows, "
                      f"{len(json.loads((DATA / 'emails.json').read_text()))} accounts, "
                      f"{self.deeds} deeds, longest wait {self.longest_wait:.1f} s", aloud=True)
        self.longest_wait = 0

    def await_answer(self):
        """Holds the monkey back until the program has caught up."""
        begin, is_reported = time.monotonic(), False
        while not self.desk.answers(self.main, 0.5) and self.program.poll() is None:
            waited = time.monotonic() - begin
            is_dying = "CoreDumping:\t1" in Path(f"/proc/{self.program.pid}/status").read_text()
            if waited > self.options.patience and not is_reported and not is_dying:
                is_reported = True
                self.fault("the window stands still", "-p", str(self.program.pid))
            elif waited > self.options.patience + 120:
                self.program.kill()
        waited = time.monotonic() - begin
        self.longest_wait = max(self.longest_wait, waited)
        if waited > 1:
            self.note(f"waited {waited:.1f} s")

    def read_complaints(self):
        for line in filter(COMPLAINT.search, self.said.readlines()):
            self.fault(line.strip())

    def live(self, end):
        """One life of the program."""
        self.program = self.launch()
        born = measured = time.monotonic()
        self.main = wait_for(self.desk.windows, "the main window", 180)[0].id
        while self.program.poll() is None and time.monotonic() < end:
            self.step(self.monkey.act)
            if time.monotonic() > min(measured + 60, end):
                measured = time.monotonic()
                self.picture("latest")
                self.tidy()
                self.measure()
        if self.program.poll() is None:
            self.close_books()
        self.bury(time.monotonic() - born)

    def close_books(self):
        """In calm weather the program comes to have what the servers have."""
        self.weather.calm()
        end = time.monotonic() + 300
        while (found := books.differences(DATA)) and time.monotonic() < end:
            time.sleep(5)
        for user, rows in found.items():
            self.fault(f"{user} has {len(rows)} differences, such as {sorted(rows, key=str)[:5]}")

    def step(self, deed):
        windows = self.desk.windows()
        if self.main not in (window.id for window in windows):
            self.note("a second start brings the main window back")
            second = self.launch()
            with contextlib.suppress(subprocess.TimeoutExpired):
                second.wait(5)
            second.kill()  # when the first was just quitting
            second.wait()
            time.sleep(0.5)
        elif deed != self.monkey.tidy or len(windows) > 1:
            self.note(deed(windows, self.main))
            self.deeds += 1
        time.sleep(self.monkey.dice.choice([0, 0.02, 0.05, 0.1, 0.3]))
        self.await_answer()
        self.read_complaints()

    def tidy(self):
        """So that the figures of two minutes can be compared."""
        for _ in range(150):
            if len(self.desk.windows()) > 1 and self.program.poll() is None:
                self.step(self.monkey.tidy)
        time.sleep(1)

    def bury(self, age):
        if self.program.poll() is None:
            self.program.terminate()
            try:
                self.program.wait(60)
            except subprocess.TimeoutExpired:
                self.fault("the program doesn't quit", "-p", str(self.program.pid))
                self.program.kill()
        self.note(f"the program ended with {self.program.wait()} after {age / 60:.1f} minutes", aloud=True)
        self.read_complaints()
        cores = [shutil.move(core, self.folder / f"core{self.faults + 1}") for core in Path.home().glob("core*")]
        if self.program.returncode not in (0, -signal.SIGKILL):
            self.fault("a crash", os.environ["ZORVAN"], *cores[:1])


def main():
    parser = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter)
    parser.add_argument("folder", type=Path)
    parser.add_argument("--minutes", type=float, default=30)
    parser.add_argument("--seed", type=int, default=1)
    parser.add_argument("--patience", type=float, default=5, help="seconds without an answer that are a stall")
    options = parser.parse_args()
    if "ZORVAN" not in os.environ:
        parser.error("this is no sample session")
    options.folder.mkdir(parents=True, exist_ok=True)
    (Path.home() / ".config/openbox").mkdir(parents=True)
    (Path.home() / ".config/openbox/rc.xml").write_text(MANAGER_SETTINGS)
    spare_the_books()

    signal.signal(signal.SIGTERM, lambda *_: sys.exit(2))
    screen, session = Screen(), None
    try:
        screen.wait_until_ready()
        session = Session(options)
        end = time.monotonic() + options.minutes * 60
        while time.monotonic() < end:
            session.live(end)
    finally:
        if session and session.program:
            session.program.kill()
        screen.close()
    print(f"{session.deeds} deeds, {session.faults} faults")
    return session.faults > 0


sys.exit(main())
