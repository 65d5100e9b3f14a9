"""The mouse, the keys and the windows of an X server, through Xlib."""

import ctypes as c
import select
import time
from collections import namedtuple

x11, xtest = c.CDLL("libX11.so.6"), c.CDLL("libXtst.so.6")
x11.XOpenDisplay.restype = x11.XGetImage.restype = c.c_void_p
x11.XDefaultRootWindow.restype = x11.XInternAtom.restype = x11.XStringToKeysym.restype = c.c_ulong
x11.XGetPixel.restype = c.c_ulong
x11.XKeysymToKeycode.restype = c.c_ubyte
IGNORE_ERROR = c.CFUNCTYPE(c.c_int, c.c_void_p, c.c_void_p)(lambda display, error: 0)  # windows go at any time
CLIENT_MESSAGE, STRUCTURE_NOTIFY, VIEWABLE, Z_PIXMAP = 33, 1 << 17, 2, 2
WIDTH, HEIGHT = 1400, 900

Window = namedtuple("Window", "id title x y width height is_popup")


class Attributes(c.Structure):
    _fields_ = [("x", c.c_int), ("y", c.c_int), ("width", c.c_int), ("height", c.c_int), ("_", c.c_char * 76),
                ("map_state", c.c_int), ("_masks", c.c_long * 3), ("override_redirect", c.c_int),
                ("_screen", c.c_void_p)]


class Message(c.Structure):
    _fields_ = [("type", c.c_int), ("_", c.c_long * 3), ("window", c.c_ulong), ("kind", c.c_ulong),
                ("format", c.c_int), ("data", c.c_long * 17)]


class Desk:
    def __init__(self):
        self.display = c.c_void_p(x11.XOpenDisplay(None))
        self.root = x11.XDefaultRootWindow(self.display)
        self.pings = 0
        x11.XSetErrorHandler(IGNORE_ERROR)
        self.call("XSelectInput", self.root, STRUCTURE_NOTIFY)  # answers to pings come there

    def call(self, name, *arguments):
        function = getattr(xtest if name.startswith("XTest") else x11, name)
        return function(self.display, *(c.c_long(a) if isinstance(a, int) else a for a in arguments))

    def atom(self, name):
        return self.call("XInternAtom", name.encode(), 0)

    def property(self, window, name):
        """A text, a list of numbers, or None."""
        kind, bits, count, rest, data = c.c_ulong(), c.c_int(), c.c_ulong(), c.c_ulong(), c.c_void_p()
        self.call("XGetWindowProperty", window, self.atom(name), 0, 1024, 0, 0,
                  *map(c.byref, (kind, bits, count, rest, data)))
        if not data:
            return None
        value = (c.cast(data, c.POINTER(c.c_ulong))[:count.value] if bits.value == 32
                 else c.string_at(data, count.value).decode(errors="replace"))
        x11.XFree(data)
        return value

    def windows(self):
        """What a person could click on, the topmost last. Menus count, tips don't."""
        unused, children, count = c.c_ulong(), c.POINTER(c.c_ulong)(), c.c_uint()
        self.call("XQueryTree", self.root, *map(c.byref, (unused, unused, children, count)))
        popups = [w for w in map(self.describe, children[:count.value]) if w and w.is_popup]
        x11.XFree(children)
        managed = map(self.describe, self.property(self.root, "_NET_CLIENT_LIST_STACKING") or [])
        return [w for w in managed if w] + popups

    def describe(self, window):
        about, x, y, unused = Attributes(), c.c_int(), c.c_int(), c.c_ulong()
        if not self.call("XGetWindowAttributes", window, c.byref(about)) or about.map_state != VIEWABLE:
            return None
        kinds = self.property(window, "_NET_WM_WINDOW_TYPE")
        if not kinds or self.atom("_NET_WM_WINDOW_TYPE_TOOLTIP") in kinds:
            return None
        self.call("XTranslateCoordinates", window, self.root, 0, 0, *map(c.byref, (x, y, unused)))
        return Window(window, self.property(window, "_NET_WM_NAME") or "", x.value, y.value, about.width,
                      about.height, bool(about.override_redirect))

    def has_ink(self, x, y):
        """Whether something other than a plain area or a straight line is drawn there."""
        image = c.c_void_p(self.call("XGetImage", self.root, x - 4, y - 4, 8, 8, -1, Z_PIXMAP))
        if not image:
            return False
        rows = [tuple(x11.XGetPixel(image, i, j) for i in range(0, 8, 2)) for j in range(0, 8, 2)]
        x11.XDestroyImage(image)
        return len(set(rows)) > 1 and len(set(zip(*rows))) > 1

    def move(self, x, y):
        self.call("XTestFakeMotionEvent", -1, x, y, 0)
        self.call("XSync", 0)

    def button(self, number, down):
        self.call("XTestFakeButtonEvent", number, down, 0)
        self.call("XSync", 0)

    def key(self, name, down):
        self.call("XTestFakeKeyEvent", self.call("XKeysymToKeycode", x11.XStringToKeysym(name.encode())), down, 0)
        self.call("XSync", 0)

    def send(self, window, protocol, number=0):
        message = Message(type=CLIENT_MESSAGE, window=window, kind=self.atom("WM_PROTOCOLS"), format=32)
        message.data[:3] = self.atom(protocol), number, window
        self.call("XSendEvent", window, 0, 0, c.byref(message))
        self.call("XSync", 0)

    def close(self, window):
        self.send(window, "WM_DELETE_WINDOW")

    def answers(self, window, seconds):
        """Whether the thread that draws the window answers a ping in that time."""
        self.pings += 1
        self.send(window, "_NET_WM_PING", self.pings)
        end, event = time.monotonic() + seconds, Message()
        while True:
            while self.call("XPending"):
                self.call("XNextEvent", c.byref(event))
                if event.type == CLIENT_MESSAGE and event.data[:2] == [self.atom("_NET_WM_PING"), self.pings]:
                    return True
            if (left := end - time.monotonic()) <= 0:
                return False
            select.select([self.call("XConnectionNumber")], [], [], left)
