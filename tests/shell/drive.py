"""Uses the program as a person does: real keys, a real mouse and a window manager, under Xvfb."""

import json
import os
import pathlib
import shutil
import signal
import subprocess
import sys
import tempfile
import time
import unittest

from screen import Screen, wait_for

PROGRAM, PACK, VISITOR = map(pathlib.Path, sys.argv[1:4])


class StatusBar:
    """A session bus with a status bar on it."""

    def __init__(self, *arguments):
        script = pathlib.Path(__file__).with_name("status_bar.py")
        self.script = subprocess.Popen(["dbus-run-session", "--", "/usr/bin/python3", script, *arguments], text=True,
                                       stdin=subprocess.PIPE, stdout=subprocess.PIPE, stderr=subprocess.DEVNULL)
        self.address = self.script.stdout.readline().strip()

    def close(self):
        self.script.communicate()

    def wait_for_icon(self):
        self.script.stdout.readline()

    def press(self, what):
        """"click" on the icon, or ask for its "menu"."""
        print(what, file=self.script.stdin, flush=True)


class Program:
    def __init__(self, home, bus, path, locale="en_US.UTF-8"):
        environment = {name: value for name, value in os.environ.items() if not name.startswith("XDG_")}
        environment |= {"HOME": str(home), "QT_QPA_PLATFORM": "xcb", "DBUS_SESSION_BUS_ADDRESS": bus}
        environment["LANGUAGE"] = locale
        self.output, self.log = home / "output.txt", home / "errors.txt"
        with open(self.output, "w") as output, open(self.log, "w") as log:
            self.process = subprocess.Popen([path], env=environment, stdin=subprocess.PIPE, stdout=output, stderr=log,
                                            text=True, start_new_session=True)

    def wait_for_window(self):
        self.window = wait_for(self.find_window, "the main window")
        # Only then keys reach it, and the status bar's icon hides it.
        wait_for(lambda: Screen.ask("xdotool", "getactivewindow").split() == self.window, "the main window in front")

    def find_window(self):
        if self.process.poll() is not None:
            raise AssertionError(f"the program has ended: {self.log.read_text()}")
        return Screen.search("--name", "^Zorvan$")[:1]

    def events(self):
        """What the visitor has heard."""
        return [line for line in self.output.read_text().splitlines() if line in ("core.ui.mainform", "app.onexit")]

    def key(self, *keys):
        subprocess.run(["xdotool", "key", *keys], check=True)

    def click(self, x, y):
        """At a place of the main window."""
        subprocess.run(["xdotool", "mousemove", "--window", self.window[0], str(x), str(y), "click", "1"], check=True)

    def quit(self):
        subprocess.run(["xdotool", "windowactivate", "--sync", self.window[0]], check=True)
        self.key("ctrl+q")
        self.end()

    def end(self):
        """Waits for the end, and looks for what it left behind."""
        code = self.process.wait(60)
        errors = self.log.read_text()
        try:
            os.killpg(self.process.pid, 0)
        except ProcessLookupError:
            pass
        else:
            raise AssertionError("a process is left")
        if code != 0 or "ERROR: " in errors or "runtime error" in errors:
            raise AssertionError(f"ended with {code}: {errors}")


class ProgramTest(unittest.TestCase):
    @classmethod
    def setUpClass(cls):
        cls.screen = Screen()
        cls.addClassCleanup(cls.screen.close)
        cls.screen.wait_until_ready()

    def setUp(self):
        folder = tempfile.TemporaryDirectory()
        self.addCleanup(folder.cleanup)
        self.home = pathlib.Path(folder.name)
        self.data = self.home / ".local/share/Zorvan"
        self.data.mkdir(parents=True)
        (self.data / "lang").write_text("en")

    def start(self, bus="disabled:", path=PROGRAM, **options):
        program = Program(self.home, bus, path, **options)
        self.addCleanup(program.process.communicate)
        self.addCleanup(lambda: program.process.poll() is None and os.killpg(program.process.pid, signal.SIGKILL))
        program.wait_for_window()
        return program

    def install_with_visitor(self):
        """A copy of the program that has one more plug-in. Gives its path."""
        bundle = self.home / "bundle"
        (bundle / "PlugIns").mkdir(parents=True)
        for part in ("Frameworks", "Resources"):
            (bundle / part).symlink_to(PROGRAM.parent / part)
        for plug_in in [*(PROGRAM.parent / "PlugIns").iterdir(), VISITOR]:
            (bundle / "PlugIns" / plug_in.name).symlink_to(plug_in)
        return shutil.copy(PROGRAM, bundle)

    def add_theme(self, name, panel):
        source = self.home / "themes" / (name + ".fs")
        source.mkdir(parents=True)
        colors = [{"colorid": "panel", "color": ",".join(map(str, panel))}]
        (source / "theme.json").write_text(json.dumps({"colors": colors}))
        subprocess.run([PACK, source.parent, self.data / "theme"], check=True)

    def start_with_status_bar(self):
        bar = StatusBar()
        self.addCleanup(bar.close)
        program = self.start(bar.address)
        bar.wait_for_icon()
        return program, bar

    def test_menus_open(self):
        program = self.start()
        before = len(self.screen.windows())
        for x in (30, 80):
            program.click(x, 12)
            wait_for(lambda: len(self.screen.windows()) > before, "a menu")
            program.key("Escape")
            wait_for(lambda: len(self.screen.windows()) == before, "the menu to close")
        program.quit()

    def test_quits_from_the_menu(self):
        for open_menu in (lambda: program.click(30, 12), lambda: program.key("F10")):
            program = self.start()
            open_menu()
            wait_for(lambda: len(self.screen.windows()) > 1, "the menu")
            program.key("Up", "Return")
            program.end()

    def test_a_closed_window_can_be_found_again(self):
        program = self.start()  # without a status bar, whose icon would bring it back
        subprocess.run(["wmctrl", "-c", "Zorvan"], check=True)
        wait_for(lambda: not self.screen.windows(), "the window to go")
        self.assertIn("Zorvan", self.screen.titles())
        subprocess.run(["wmctrl", "-a", "Zorvan"], check=True)
        wait_for(self.screen.windows, "the window to come back")
        program.quit()

    def test_the_status_bar_hides_shows_and_ends_it(self):
        program, bar = self.start_with_status_bar()
        bar.press("click")
        wait_for(lambda: not self.screen.windows(), "the window to hide")
        bar.press("click")
        wait_for(self.screen.windows, "the window to come back")
        subprocess.run(["xdotool", "mousemove", "300", "300"], check=True)
        bar.press("menu")
        wait_for(lambda: len(self.screen.windows()) == 2, "the panel at the pointer")
        subprocess.run(["xdotool", "mousemove", "400", "432", "click", "1"], check=True)
        program.end()

    def test_another_plug_in_changes_the_theme(self):
        night = (10, 20, 30)
        self.add_theme("night", night)
        path = self.install_with_visitor()
        program = self.start(path=path)
        wait_for(program.events, "the main window's event")
        wait_for(lambda: self.screen.color(400, 700) == (255, 255, 255), "the usual colour")
        print("night", file=program.process.stdin, flush=True)
        wait_for(lambda: self.screen.color(400, 700) == night, "the colour of the theme")
        program.quit()
        self.assertEqual(program.events(), ["core.ui.mainform", "app.onexit"])

        program = self.start(path=path)
        wait_for(lambda: self.screen.color(400, 700) == night, "the colour of the theme after a new start")
        os.killpg(program.process.pid, signal.SIGTERM)  # ends it in the same order
        program.end()
        self.assertEqual(program.events(), ["core.ui.mainform", "app.onexit"])

    def test_takes_the_look_of_the_desktop(self):
        bar = StatusBar("dark")
        self.addCleanup(bar.close)
        program = self.start(bar.address)
        wait_for(lambda: 0 < max(self.screen.color(400, 700)) < 64, "a dark window")
        program.quit()

    def test_follows_the_setting_for_minimised_windows(self):
        (self.data / "setting").write_text(json.dumps({"bHideWhenMin": False}))
        program, _ = self.start_with_status_bar()
        wait_for(lambda: self.screen.color(400, 700) == (255, 255, 255), "the window's content")
        subprocess.run(["xdotool", "windowminimize", program.window[0]], check=True)
        wait_for(lambda: "Zorvan" not in self.screen.titles(), "the minimised window to hide")
        os.killpg(program.process.pid, signal.SIGTERM)
        program.end()

    def test_a_second_start_raises_the_first_window(self):
        program, bar = self.start_with_status_bar()
        bar.press("click")
        wait_for(lambda: not self.screen.windows(), "the window to hide")
        second = Program(self.home, "disabled:", PROGRAM).process
        second.communicate(timeout=60)
        self.assertEqual(second.returncode, 0)
        self.assertEqual(wait_for(self.screen.windows, "the window to come back"), program.window)
        program.quit()

    def test_the_first_language_follows_the_desktop(self):
        language = self.data / "lang"
        for chosen, locale, expected in [("", "de_DE", "en"), ("", "zh_CN", ""), ("cn", "en_US", "cn")]:
            language.write_text(chosen)
            self.start(locale=locale).quit()
            self.assertEqual(language.read_text(), expected)

    def test_says_that_nothing_can_be_kept(self):
        shutil.rmtree(self.data)
        self.data.write_text("no folder")
        program = Program(self.home, "disabled:", PROGRAM)
        self.addCleanup(program.process.communicate)
        self.addCleanup(program.process.kill)
        wait_for(lambda: len(self.screen.titles()) == 2, "the window and the message")
        program.process.terminate()
        program.end()

    def test_signals_end_it_in_order(self):
        path = self.install_with_visitor()
        for signals in ([signal.SIGHUP], [signal.SIGTERM] * 50):
            program = self.start(path=path)
            wait_for(program.events, "the main window's event")
            for number in signals:
                program.process.send_signal(number)
                time.sleep(0.0005)
            program.end()
            self.assertEqual(program.events(), ["core.ui.mainform", "app.onexit"])

    def test_a_lost_display_ends_it_in_order(self):
        program = self.start(path=self.install_with_visitor())
        wait_for(program.events, "the main window's event")
        subprocess.run(["xdotool", "windowkill", program.window[0]], check=True)
        program.process.wait(timeout=60)
        self.assertEqual(program.events(), ["core.ui.mainform", "app.onexit"])

    def test_twenty_starts_leave_nothing_behind(self):
        for _ in range(20):
            self.start().quit()


if __name__ == "__main__":
    unittest.main(argv=[sys.argv[0], "--verbose"])
