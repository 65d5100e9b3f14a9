"""However the program ends, what was typed is in the drafts. Runs inside sample_session."""

import contextlib
import os
import pathlib
import signal
import sqlite3
import subprocess
import time
import unittest

from person import Person, xdotool
from reader import Reader
from screen import PATIENCE, Screen, wait_for


def stored_drafts():
    texts = []
    for file in pathlib.Path.home().rglob("emails.db"):
        with contextlib.closing(sqlite3.connect(file)) as database:
            texts += [str(row) for row in database.execute("SELECT * FROM emailDraftBean_t")]
    return "\n".join(texts)


def page_processes(session):
    """In which the browser engine runs pages. Its other processes have one thread."""
    for process in pathlib.Path("/proc").glob("[0-9]*"):
        with contextlib.suppress(OSError):
            if (os.getsid(int(process.name)) == session and b"QtWebEngineProcess" in (process / "cmdline").read_bytes()
                    and len(list((process / "task").iterdir())) > 1):
                yield int(process.name)


class ProgramTest(unittest.TestCase):
    def setUp(self):
        self.screen = Screen()
        self.addCleanup(self.screen.close)
        self.screen.wait_until_ready()
        self.reader = Reader()
        self.addCleanup(self.reader.close)
        self.words = "typed " + self._testMethodName.replace("_", " ")
        self.addCleanup(self.end_what_is_left)
        self.sam = self.start()
        self.write()

    def start(self):
        self.program = subprocess.Popen([os.environ["ZORVAN"]], start_new_session=True, stdout=subprocess.DEVNULL,
                                        env=os.environ | {"QT_QPA_PLATFORM": "xcb"})
        sam = Person(self.screen, self.reader)
        sam.program = self.program
        sam.wait(self.reader.attach, "the program on the bus")
        sam.turn_to("Zorvan")
        return sam

    def end_what_is_left(self):
        with contextlib.suppress(ProcessLookupError):
            os.killpg(self.program.pid, signal.SIGKILL)
        self.program.wait()

    def expect_draft(self):
        self.program.wait(PATIENCE)
        self.assertIn(self.words, stored_drafts())


class WritingTest(ProgramTest):
    def write(self):
        sam = self.sam
        sam.click("push button: New mail")
        sam.turn_to("New mail*")
        sam.see("*: Message text", "label: Sent from Zorvan")
        sam.see("text: Recipients", state="focused")
        sam.press("Tab", "Tab", "Tab")
        # The program hears of the first within half a second, or at the latest with the second.
        for words in (self.words, ", and more"):
            sam.type(words)
            sam.see("*: Message text", f"label: *{words}*")
            time.sleep(1)

    def test_a_signal(self):
        self.program.terminate()
        self.expect_draft()

    def test_a_signal_that_ends_the_browser_too(self):
        os.killpg(self.program.pid, signal.SIGTERM)
        self.expect_draft()

    def test_a_signal_during_the_question(self):
        before = len(self.screen.titles())
        xdotool("key", "ctrl+q")
        wait_for(lambda: len(self.screen.titles()) > before, "the question")
        self.program.send_signal(signal.SIGHUP)
        self.expect_draft()

    def test_a_lost_display(self):
        self.screen.server.terminate()
        self.expect_draft()


class ReplyTest(ProgramTest):
    """What is typed below a mail, without a window of its own."""

    def write(self):
        self.sam.click("list item: *, *")
        self.sam.click("*: Reply to *")
        self.sam.see("*: Reply to *", state="focused")
        self.sam.type(self.words)

    def expect_reply(self):
        self.program.wait(PATIENCE)
        self.sam = self.start()
        self.sam.click("list item: *, *")
        self.sam.wait(lambda: any(self.words in self.reader.text(field) for field in self.sam.look("*: Reply to *")),
                      "what was typed")

    def test_ctrl_q_at_once(self):
        self.sam.press("ctrl+q")
        self.expect_reply()

    def test_the_end_of_the_engine(self):
        wait_for(lambda: self.words in stored_drafts(), "the draft")
        processes = list(page_processes(self.program.pid))
        self.assertTrue(processes)
        for process in processes:
            os.kill(process, signal.SIGKILL)
        self.sam.press("ctrl+q")
        self.expect_reply()

    def test_a_sudden_end(self):
        wait_for(lambda: self.words in stored_drafts(), "the draft")
        os.killpg(self.program.pid, signal.SIGKILL)
        self.expect_reply()


if __name__ == "__main__":
    unittest.main(verbosity=2)
