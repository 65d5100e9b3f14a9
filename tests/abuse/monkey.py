"""Random clicks, drags and keys in whatever windows are open."""

import subprocess
import time
from collections import Counter

from desk import HEIGHT, WIDTH

KEYS = 3 * "Up Down Down Left Right Prior Next Home End Tab Return Return Escape space BackSpace Delete".split()
KEYS += """F2 F5 Menu Shift_L+Tab Shift_L+Down Shift_L+Next Control_L+Return Control_L+a Control_L+c Control_L+v
    Control_L+x Control_L+z Control_L+y Control_L+b Control_L+s Control_L+f Control_L+l Control_L+n Control_L+r
    Control_L+Shift_L+r Control_L+p Control_L+comma""".split()
WORDS = ["note", "ada", "a", "12", "order", "sam@example.org", "team@example.org", "kim@example.org", "secret"]
PASTES = ["周报 会议", "\"'%_*\\ OR (", "<b onclick=x>&amp;", "../../x", "a\nb\r\nc", "😀 שלום", "-1", "9" * 30,
          "long " * 400, "Ann <ann@example.org>, b@, @c;"]


def holds_quit(menu, main):
    """The first menu of the bar. What grows shows only in a long life."""
    return menu.is_popup and abs(menu.x - main.x) < 25 and 0 < menu.y - main.y < 40


def is_question(window):
    return not window.is_popup and window.height < 250


def may_remove_account(windows):
    """A question over the settings window."""
    return windows[-1].title == "Zorvan" and is_question(windows[-1]) and any(w.title == "Settings" for w in windows)


def may_remove_files(windows):
    """The file panel's own question, which may be about the folder that holds all the program keeps."""
    return any(w.title == "Delete" and not w.is_popup for w in windows)


def must_be_declined(windows):
    return may_remove_account(windows) or may_remove_files(windows)


def covered_question(windows, main):
    """One that lies below a reminder, which takes no input meanwhile."""
    if windows[-1].title == "Reminder":
        return next((w for w in windows if w.id != main and w.title == "Zorvan" and is_question(w)), None)


class Monkey:
    def __init__(self, desk, dice):
        self.desk, self.dice = desk, dice
        self.patience = {}  # by window: the deeds until it is closed
        self.visits, self.aims = Counter(), Counter()  # by size of window; by small area of one

    def act(self, windows, main):
        """Does one thing, and tells what."""
        if must_be_declined(windows) or covered_question(windows, main):
            return self.tidy(windows, main)
        window = windows[-1] if self.dice.random() < 0.95 else self.dice.choice(windows)
        self.patience = {w.id: self.patience.get(w.id, self.dice.choice([2, 5, 15, 60])) for w in windows}
        self.patience[window.id] -= 1
        kind = window.width, window.height
        if window.id != main and self.visits[kind] > 30 + self.visits.total() / 12 and self.dice.random() < 0.7:
            return self.tidy(windows, main)  # or the windows that open easily would take all the time
        self.visits[kind] += 1
        if any(holds_quit(menu, w) for menu in windows for w in windows if w.id == main):
            window, deed = windows[-1], self.close
        elif window.id != main and self.patience[window.id] < 0:
            self.patience[window.id] = 3
            deed = self.close
        else:
            deeds = {self.click: 50, self.double_click: 6, self.right_click: 8, self.held_click: 3, self.drag: 5,
                     self.scroll: 4, self.press: 17, self.type: 5, self.paste: 2, self.resize: 0.3}
            deed = self.dice.choices(list(deeds), deeds.values())[0]
        return f"{window.title!r} {window.width}x{window.height}: {deed.__name__} {deed(window)}"

    def tidy(self, windows, main):
        """One step towards the main window alone. A question is answered by chance."""
        if question := covered_question(windows, main):
            return f"a covered question: close {self.close(question)}"
        window = [w for w in windows if w.id != main][-1]
        is_answered = is_question(window) and not must_be_declined(windows) and self.dice.random() < 0.9
        deed = self.click if is_answered else self.close
        return f"{window.title!r} {window.width}x{window.height}: tidy by {deed.__name__} {deed(window)}"

    def aim(self, window):
        """Moves the mouse into the window, mostly onto something seldom tried, and often near an edge."""
        def along(start, length, limit):
            offset = int(length * (self.dice.betavariate(0.6, 0.6) if near_edge else self.dice.random()))
            return min(max(start + offset, 4), limit - 5)

        def cell(place):
            return window.title, window.is_popup, (place[0] - window.x) // 60, (place[1] - window.y) // 30

        near_edge = self.dice.random() < 0.5
        places = [(along(window.x, window.width, WIDTH), along(window.y, window.height, HEIGHT))
                  for _ in range(self.dice.choice([1, 40, 200, 200]))]
        places.sort(key=lambda place: self.aims[cell(place)])
        x, y = next((place for place in places if self.desk.has_ink(*place)), places[0])
        self.aims[cell((x, y))] += 1
        self.desk.move(x, y)
        return x - window.x, y - window.y

    def click(self, window, button=1, times=1):
        place = self.aim(window)
        for down in (1, 0) * times:
            self.desk.button(button, down)
        return place

    def double_click(self, window):
        return self.click(window, times=2)

    def right_click(self, window):
        return self.click(window, button=3)

    def held_click(self, window):
        key = self.dice.choice(["Shift_L", "Control_L"])
        self.desk.key(key, 1)
        place = self.click(window)
        self.desk.key(key, 0)
        return key, place

    def scroll(self, window):
        return self.click(window, self.dice.choice([4, 5, 5]), self.dice.choice([1, 5, 40]))

    def drag(self, window):
        way = [self.aim(window)]
        self.desk.button(1, 1)
        for _ in range(3):
            time.sleep(0.03)
            way.append(self.aim(window))
        self.desk.button(1, 0)
        return way

    def press(self, _, keys=None):
        keys = keys or self.dice.choice(KEYS)
        for key in keys.split("+"):
            self.desk.key(key, 1)
        for key in reversed(keys.split("+")):
            self.desk.key(key, 0)
        return keys

    def type(self, window):
        word = self.dice.choice(WORDS)
        for letter in word:
            self.press(window, {"@": "Shift_L+2", ".": "period"}.get(letter, letter))
        return word

    def paste(self, window):
        text = self.dice.choice(PASTES)
        subprocess.run(["xclip", "-selection", "clipboard"], input=text.encode(), stdout=subprocess.DEVNULL,
                       stderr=subprocess.DEVNULL)
        self.press(window, "Control_L+v")
        return repr(text[:20])

    def resize(self, window):
        size = self.dice.randint(200, WIDTH), self.dice.randint(200, HEIGHT - 40)
        if not window.is_popup:
            self.desk.call("XMoveResizeWindow", window.id, 0, 0, *size)
        return size

    def close(self, window):
        return self.press(window, "Escape") if window.is_popup else self.desk.close(window.id)
