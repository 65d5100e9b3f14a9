"""What happens at the servers meanwhile: they come and go, mail arrives, and another client is at work."""

import contextlib
import email.utils
import json
import os
import socket
import subprocess
import threading
import time
from email.message import EmailMessage


def in_background(function, *arguments):
    thread = threading.Thread(target=function, args=arguments, daemon=True)
    thread.start()
    return thread


class Line:
    """A port that leads to a server. It can fall silent, and it can go with all its connections."""

    def __init__(self, server_port):
        self.server_port, self.port, self.sockets = server_port, 0, set()
        self.flows = threading.Event()
        self.open()

    def open(self):
        listener = socket.create_server(("127.0.0.1", self.port))
        self.port = listener.getsockname()[1]
        self.sockets.add(listener)
        self.flows.set()
        in_background(self.accept, listener)

    def cut(self):
        for end in list(self.sockets):
            self.drop(end)

    def drop(self, end):
        self.sockets.discard(end)
        with contextlib.suppress(OSError):
            end.shutdown(socket.SHUT_RDWR)

    def accept(self, listener):
        with listener, contextlib.suppress(OSError):
            while True:
                ends = listener.accept()[0], socket.create_connection(("127.0.0.1", self.server_port))
                self.sockets.update(ends)
                in_background(self.carry, *ends)
                in_background(self.carry, *reversed(ends))

    def carry(self, source, target):
        with contextlib.suppress(OSError):
            target.setsockopt(socket.IPPROTO_TCP, socket.TCP_NODELAY, 1)
            while block := source.recv(1 << 16):
                self.flows.wait()
                target.sendall(block)
        self.drop(source)
        self.drop(target)


class Weather:
    def __init__(self, data_folder, dice, tell):
        self.dice, self.tell, self.users, self.lines = dice, tell, [], {}
        self.is_over = threading.Event()
        for file in sorted(data_folder.glob("*/account.json")):
            account = json.loads(file.read_text("latin-1"))  # the password is bytes
            self.users.append(account["email"])
            for field in ("imap_address", "smtp_address"):
                if field not in self.lines:
                    self.lines[field] = Line(int(account[field].split(":")[1]))
                account[field] = f"localhost:{self.lines[field].port}"
            file.write_text(json.dumps(account, ensure_ascii=False), "latin-1")
        self.at_work = [in_background(self.come_and_go), in_background(self.change_mail)]

    def calm(self):
        """The servers are back for good, and nobody else changes anything."""
        self.is_over.set()
        for thread in self.at_work:
            thread.join()

    def come_and_go(self):
        while not self.is_over.wait(self.dice.uniform(30, 120)):
            if self.dice.random() < 0.3:
                self.tell("the servers fall silent")
                for line in self.lines.values():
                    line.flows.clear()
                time.sleep(self.dice.uniform(5, 40))
            self.tell("the servers go")
            for line in self.lines.values():
                line.cut()
            time.sleep(self.dice.uniform(1, 20))
            self.tell("the servers are back")
            for line in self.lines.values():
                line.open()

    def change_mail(self):
        while not self.is_over.wait(self.dice.uniform(0.5, 6)):
            user = self.dice.choice(self.users)
            newest = ["mailbox", "INBOX", "*"]
            command, arguments = self.dice.choice(
                [(["save"], ["-m", "INBOX"])] * 12 +
                [(["expunge"], newest), (["move"], ["Archive", *newest]), (["flags", "add"], ["\\Seen", *newest]),
                 (["flags", "add"], ["\\Flagged", *newest]), (["mailbox", "create"], ["-s", "Fleeting"]),
                 (["copy"], ["Fleeting", *newest]), (["mailbox", "delete"], ["-s", "Fleeting"])])
            self.tell(f"{user}: {' '.join(command + arguments)}")
            subprocess.run([*os.environ["DOVEADM"].split(), *command, "-u", user, *arguments],
                           input=self.letter(user), capture_output=True)

    def letter(self, user):
        topic, sender = self.dice.randrange(40), self.dice.randrange(30)
        mail = EmailMessage()
        mail["From"], mail["To"] = f"Writer {sender} <w{sender}@example.net>", user
        mail["Subject"], mail["References"] = f"Re: Topic {topic} 话题", f"<topic{topic}@example.net>"
        mail["Date"], mail["Message-ID"] = email.utils.formatdate(), email.utils.make_msgid(domain="example.net")
        mail.set_content("A line of text.\n" * self.dice.choice([1, 10, 300]))
        if self.dice.random() < 0.4:
            mail.add_alternative("<h1>News</h1><a href='https://example.net'>More</a>", subtype="html")
        elif self.dice.random() < 0.3:
            mail.add_alternative(self.invitation(user, topic), subtype="calendar")
        if self.dice.random() < 0.3:
            mail.add_attachment(self.dice.randbytes(self.dice.choice([0, 900, 300_000])), "application",
                                "octet-stream", filename=self.dice.choice(["a.pdf", "图.png", "list.txt"]))
        return mail.as_bytes()

    def invitation(self, user, topic):
        """A new meeting, a change or a cancellation. Some begin so soon that they bring a reminder."""
        start = time.time() + self.dice.choice([-7200, 400, 950, 7200, 86400, 9 * 86400])
        begin, end, now = (time.strftime("%Y%m%dT%H%M%SZ", time.gmtime(moment))
                           for moment in (start, start + self.dice.choice([0, 3600, 3 * 86400]), time.time()))
        rule = self.dice.choice([[], [], ["RRULE:FREQ=DAILY"], ["RRULE:FREQ=WEEKLY;COUNT=5;BYDAY=MO,SA"]])
        return "\n".join([
            "BEGIN:VCALENDAR", "VERSION:2.0", f"METHOD:{self.dice.choice(['REQUEST'] * 5 + ['CANCEL'])}",
            "BEGIN:VEVENT", f"UID:meeting{topic % 12}", f"SEQUENCE:{int(time.time()) % 10**6}", f"DTSTAMP:{now}",
            f"DTSTART:{begin}", f"DTEND:{end}", *rule, f"SUMMARY:Topic {topic}", "LOCATION:Room 2",
            "ORGANIZER:mailto:team@example.org", f"ATTENDEE;RSVP=TRUE:mailto:{user}", "BEGIN:VALARM",
            "ACTION:DISPLAY", "TRIGGER:-PT15M", "END:VALARM", "END:VEVENT", "END:VCALENDAR", ""])
