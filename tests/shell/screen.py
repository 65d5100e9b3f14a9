"""A screen of its own for the tests that use the whole program."""

import os
import subprocess
import time

# The sanitizers make everything some times slower.
PATIENCE = int(os.environ.get("PATIENCE", "60"))


def wait_for(condition, what, seconds=PATIENCE):
    end = time.monotonic() + seconds
    while not (result := condition()):
        if time.monotonic() > end:
            raise AssertionError(f"waited in vain for {what}")
        time.sleep(0.02)
    return result


class Screen:
    """An X server on a free display, with a window manager."""

    def __init__(self):
        reader, writer = os.pipe()
        # Without "noreset" the server starts anew whenever its last client leaves, and drops one that is arriving.
        # "-r": no key repeats itself. On a busy machine half a second can pass between a key's press and its release.
        self.server = subprocess.Popen(
            ["Xvfb", "-displayfd", str(writer), "-screen", "0", "1400x900x24", "-nolisten", "tcp", "-noreset", "-r"],
            pass_fds=[writer], stderr=subprocess.DEVNULL)
        os.close(writer)
        with os.fdopen(reader) as pipe:
            os.environ["DISPLAY"] = ":" + pipe.readline().strip()
        self.manager = subprocess.Popen(["openbox", "--startup", "xprop -root -f MANAGER_READY 8s -set MANAGER_READY yes"],
                                        stderr=subprocess.DEVNULL)

    def wait_until_ready(self):
        # The manager announces itself well before it is ready, and may overlook a window that comes in between.
        wait_for(lambda: "yes" in self.ask("xprop", "-root", "MANAGER_READY"), "openbox")

    def close(self):
        self.manager.kill()
        self.manager.wait()
        self.server.terminate()
        self.server.wait()

    @staticmethod
    def ask(*command):
        return subprocess.run(command, capture_output=True, text=True).stdout

    @staticmethod
    def search(*words):
        """The visible windows that xdotool finds by these words."""
        while True:
            found = subprocess.run(["xdotool", "search", "--onlyvisible", *words], capture_output=True, text=True)
            if "X Error" not in found.stderr:  # it has come upon a window that was just going
                return found.stdout.split()

    def windows(self):
        """All visible windows of the program, menus too."""
        return self.search("--class", "zorvan")

    def menus(self):
        """The program's windows that are neither the window manager's nor tips."""
        kinds = {window: self.ask("xprop", "-id", window, "WM_STATE", "_NET_WM_WINDOW_TYPE") for window in self.windows()}
        return [window for window, kind in kinds.items() if "WM_STATE:  not found" in kind and "TOOLTIP" not in kind]

    def titles(self):
        """The windows that the window manager knows, also minimised ones."""
        return [line.split(None, 3)[-1] for line in self.ask("wmctrl", "-l").splitlines()]

    def color(self, x, y):
        """Red, green and blue of a pixel."""
        picture = self.ask("import", "-window", "root", "-crop", f"1x1+{x}+{y}", "-depth", "8", "txt:-")
        return tuple(int(part) for part in picture.split("(")[1].split(")")[0].split(",")[:3])
