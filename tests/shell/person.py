"""Somebody at the screen, who finds controls by their names and uses the real mouse and keyboard."""

import contextlib
import fnmatch
import subprocess

from reader import Gone
from screen import PATIENCE, wait_for


def xdotool(*words):
    subprocess.run(["xdotool", *map(str, words)], check=True)


def fits(control, pattern):
    """A pattern is "role: name" with the shell's wildcards."""
    return fnmatch.fnmatchcase(f"{control.role}: {control.name}", pattern)


class Person:
    def __init__(self, screen, reader):
        self.screen, self.reader = screen, reader
        self.program = None
        self.title = "*"

    def wait(self, condition, what, seconds=PATIENCE):
        def holds():
            if self.program.poll() is not None:
                raise AssertionError(f"the program ended with {self.program.returncode} before {what}")
            with contextlib.suppress(Gone):
                return condition()
            return None

        return wait_for(holds, what, seconds)

    def turn_to(self, title):
        """Waits until that window has the keyboard. All that follows is looked for in it."""
        self.title = title
        self.wait(lambda: any("active" in window.states for window in self.windows()), f"the window {title!r}")

    def windows(self):
        return self.reader.windows(lambda name: fnmatch.fnmatchcase(name, self.title))

    def look(self, *patterns, state="visible"):
        """The controls that fit the last pattern, within those that fit the ones before."""
        found = self.windows()
        for pattern in patterns:
            found = [control for outer in found for control in outer.all() if fits(control, pattern)]
        return [control for control in found if state in control.states]

    def see(self, *patterns, state="visible", index=0):
        return self.wait(lambda: self.look(*patterns, state=state)[index:], f"{patterns} to be {state}")[0]

    def miss(self, *patterns):
        self.wait(lambda: not self.look(*patterns), f"{patterns} to go")

    def click(self, *patterns, index=0, button=1):
        aim = None

        def is_under_mouse():
            """The control may still be moving, or move because the mouse has come."""
            nonlocal aim
            for control in self.look(*patterns, state="enabled")[index:][:1]:
                former, aim = aim, self.reader.place(control)
                if aim == former:
                    return True
                left, top, width, height = aim
                xdotool("mousemove", left + width // 2, top + height // 2)
            return False

        self.wait(is_under_mouse, f"{patterns} to click on")
        xdotool("click", button)

    def fill(self, name, words, index=0):
        self.click(f"text: {name}", index=index)
        self.see(f"text: {name}", state="focused")
        self.press("ctrl+a")
        self.type(words)

    def choose(self, *titles):
        """In the menu that is opening, and in its submenus."""
        self.wait(self.screen.menus, "a menu")
        item = self.reader.menu_item() or self._menu_key("Down", None)
        for title in titles:
            passed = []
            while item.name.split("\t")[0] != title:
                assert item.name not in passed, f"the menu has no {title!r}, only {passed}"
                passed.append(item.name)
                item = self._menu_key("Down", item)
            if title != titles[-1]:
                item = self._menu_key("Right", item)
        self.press("Return")

    @staticmethod
    def press(*keys):
        xdotool("key", *keys)

    @staticmethod
    def type(words):
        xdotool("type", words)

    def _menu_key(self, key, before):
        self.press(key)
        return self.wait(lambda: (item := self.reader.menu_item()) != before and item, "the next item of the menu")
