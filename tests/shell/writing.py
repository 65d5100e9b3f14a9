"""However the program ends, what was typed is in the drafts. Runs inside sample_session."""

import contextlib
import os
import pathlib
import signal
import sqlite3
import subprocess
import unittest

from person import PATIENCE, Person, xdotool
from reader import Reader
from screen import Screen, wait_for


def stored_drafts():
    texts = []
    for file in pathlib.Path.home().rglob("emails.db"):
        with contextlib.closing(sqlite3.connect(file)) as database:
            texts += [str(row) for row in database.execute("SELECT * FROM emailDraftBean_t")]
    return "\n".join(texts)


class WritingTest(unittest.TestCase):
    def setUp(self):
        self.screen = Screen()
        self.addCleanup(self.screen.close)
        self.screen.wait_until_ready()
        self.reader = Reader()
        self.addCleanup(self.reader.close)
        self.program = subprocess.Popen([os.environ["ZORVAN"]], start_new_session=True, stdout=subprocess.DEVNULL,
                                        env=os.environ | {"QT_QPA_PLATFORM": "xcb"})
        self.addCleanup(self.end_what_is_left)
        self.words = "typed " + self._testMethodName.replace("_", " ")
        self.write()

    def end_what_is_left(self):
        with contextlib.suppress(ProcessLookupError):
            os.killpg(self.program.pid, signal.SIGKILL)
        self.program.wait()

    def write(self):
        sam = Person(self.screen, self.reader)
        sam.program = self.program
        sam.wait(self.reader.attach, "the program on the bus")
        sam.turn_to("Zorvan")
        sam.click("push button: New mail")
        sam.turn_to("New mail*")
        sam.see("*: Message text", "label: Sent from Zorvan")
        sam.see("text: Recipients", state="focused")
        sam.press("Tab", "Tab", "Tab")
        # When the editor has the second, the program has heard of the first.
        for words in (self.words, ", and more"):
            sam.type(words)
            sam.see("*: Message text", f"label: *{words}*")

    def expect_draft(self):
        self.program.wait(PATIENCE)
        self.assertIn(self.words, stored_drafts())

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


if __name__ == "__main__":
    unittest.main(verbosity=2)
