"""However the program ends, what was typed is in the drafts. Runs inside sample_session."""

import contextlib
import os
import pathlib
import signal
import sqlite3
import subprocess
import unittest

from screen import Screen, wait_for


def xdotool(*words):
    subprocess.run(["xdotool", *words], check=True)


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
        self.program = subprocess.Popen([os.environ["ZORVAN"]], start_new_session=True, stdout=subprocess.DEVNULL,
                                        env=os.environ | {"QT_QPA_PLATFORM": "xcb"})
        self.addCleanup(self.end_what_is_left)
        self.words = "typed " + self._testMethodName.replace("_", " ")
        self.write()

    def end_what_is_left(self):
        with contextlib.suppress(ProcessLookupError):
            os.killpg(self.program.pid, signal.SIGKILL)
        self.program.wait()

    def title(self):
        return self.screen.ask("xdotool", "getactivewindow", "getwindowname").strip()

    def write(self):
        def opens():  # once the account is there
            xdotool("key", "ctrl+n")
            with contextlib.suppress(AssertionError):
                return wait_for(lambda: self.title().startswith("New mail"), "the window", 8)

        def has(words):
            xdotool("key", "ctrl+a", "ctrl+c", "End")
            return words in self.screen.ask("xclip", "-o", "-selection", "clipboard")

        wait_for(lambda: self.title() == "Zorvan" or self.program.poll() is not None, "the main window")
        self.assertIsNone(self.program.poll(), "the program has ended at its start")
        wait_for(opens, "a compose window")
        xdotool("key", "Tab", "Tab", "Tab")
        wait_for(lambda: has("Sent from"), "the signature in the editor")
        # When the editor has the second, the program has heard of the first.
        for words in (self.words, ", and more"):
            xdotool("type", words)
            wait_for(lambda: has(words), "the words in the editor")

    def expect_draft(self):
        self.program.wait(60)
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
