"""A day in the program, from its first start to the next morning. Runs inside `sample_session --signed-out`.

Each step is checked where it shows: in the windows, on the server, in the delivered mail, on the disk.
"""

import contextlib
import email
import email.policy
import email.utils
import os
import pathlib
import signal
import sqlite3
import subprocess
import sys
import tempfile
import time
import traceback

from person import Person
from reader import Reader
from screen import PATIENCE, Screen, wait_for

HOME = pathlib.Path.home()
SAM = "sam@example.org"
SIGNATURE = "Sam Sample, catalogues and more"


class Server:
    """The IMAP server as its keeper sees it."""

    def __init__(self):
        self.tool = os.environ["DOVEADM"].split()
        self.restarted = None

    def admin(self, *words, given=None):
        return subprocess.run([*self.tool, *words], input=given, capture_output=True).stdout

    def find(self, folder, *query, user=SAM):
        """The numbers of the mails that fit."""
        return self.admin("search", "-u", user, "mailbox", folder, "UNDELETED", *query).decode().split()[1::2]

    def folders_of(self, subject):
        lines = self.admin("fetch", "-u", SAM, "mailbox", "UNDELETED", "SUBJECT", subject).decode().splitlines()
        return sorted(line.removeprefix("mailbox: ") for line in lines if line.startswith("mailbox: "))

    def mails(self, user, folder="INBOX"):
        texts = (self.admin("fetch", "-u", user, "text", "mailbox", folder, "uid", uid)
                 for uid in self.find(folder, user=user))
        return [email.message_from_bytes(text.removeprefix(b"text:\n"), policy=email.policy.default) for text in texts]

    def receive(self, subject):
        self.admin("save", "-u", SAM, given=f"From: Gia Example <gia@example.org>\nTo: {SAM}\nSubject: {subject}\n"
                   f"Date: {email.utils.formatdate()}\nMessage-ID: {email.utils.make_msgid(domain='example.org')}\n"
                   "\nA few words.\n".encode())

    def stop(self):
        self.admin("stop")

    def start(self):
        self.restarted = subprocess.Popen(["dovecot", "-F", *self.tool[1:]])

    def close(self):
        if self.restarted:
            self.restarted.terminate()
            self.restarted.wait()


def is_indexed(word):
    """Whether a search would find it: that overtakes what waits to be written."""
    for file in HOME.rglob("ft.db"):
        with contextlib.closing(sqlite3.connect(file)) as index, contextlib.suppress(sqlite3.OperationalError):
            if any(word in str(row) for row in index.execute("SELECT * FROM emailSearchBean_t_content")):
                return True
    return False


def text_of(mail):
    return mail.get_body(("plain", "html")).get_content().replace("\xa0", " ")


class Day(Person):
    def __init__(self, screen, reader, server, log):
        super().__init__(screen, reader)
        self.server, self.log = server, log

    def start(self):
        self.program = subprocess.Popen([os.environ["ZORVAN"]], start_new_session=True, stdout=subprocess.DEVNULL,
                                        stderr=self.log, env=os.environ | {"QT_QPA_PLATFORM": "xcb"})
        self.wait(self.reader.attach, "the program on the bus")
        self.turn_to("Zorvan")

    def expect_end(self):
        assert self.program.wait(PATIENCE) == 0, f"the program ended with {self.program.returncode}"

    def close(self):
        if self.program:
            with contextlib.suppress(ProcessLookupError):
                os.killpg(self.program.pid, signal.SIGKILL)
            self.program.wait()

    def rows(self):
        return [row.name for row in self.look("list: Conversations", "list item: *, *")]

    def go_to(self, folder):
        self.click(f"check box: {folder}")
        self.see(f"label: {folder}")

    def open(self, subject):
        self.click(f"list item: *{subject}*")
        self.see(f"heading: *{subject}*")

    def name_file(self, path):
        self.title = "*"
        self.see("dialog: *", "text: Name", state="focused")
        self.press("ctrl+a")
        self.type(path)
        self.press("Return")
        self.miss("dialog: *")

    def write(self, words):
        self.type(words)
        self.see("*: Message text", f"label: *{words}*")

    def begin_mail(self, to, subject, words):
        self.click("push button: New mail")
        self.turn_to("New mail*")
        self.see("*: Message text", f"label: {SIGNATURE}")
        self.see("text: Recipients", state="focused")
        self.type(to)
        self.press("Return")
        self.fill("Subject", subject)
        self.press("Tab")
        self.turn_to(f"{subject} - Zorvan")
        self.write(words)

    def delivered(self, user):
        mails = self.wait(lambda: self.server.mails(user), f"mail for {user}")
        assert len(mails) == 1, f"{user} got {len(mails)} mails"
        return mails[0]

    def expect_folders(self, subject, *folders):
        self.wait(lambda: self.server.folders_of(subject) == sorted(folders), f"{subject!r} to lie in {folders}")

    # The steps

    def first_start(self):
        assert not (HOME / ".local").exists(), "the home is not empty"
        self.start()
        self.see("label: Welcome to Zorvan")

    def sign_in(self):
        self.click("push button: Add an account")
        self.turn_to("Sign in*")
        self.fill("Email address", SAM)
        self.fill("Password", "secret")
        self.click("push button: Choose a provider")
        self.title = "*"
        self.click("push button: IMAP")
        self.turn_to("Sign in*")
        for index, (field, port) in enumerate((("Incoming*", "IMAP_PORT"), ("Outgoing*", "SMTP_PORT"))):
            self.fill(field, "localhost")
            self.fill("Port", os.environ[port], index)
        self.click("push button: Sign in")
        self.turn_to("Zorvan")
        self.see(f"label: {SAM}")

    def list_the_inbox(self):
        newest = ["Contract draft", "Spring workshop", "Invitation", "Your tickets", "Your statement", "Photos"]
        self.wait(lambda: sum(subject in row for subject, row in zip(newest, self.rows())) == len(newest),
                  "the newest conversations, in order")
        self.see("list item: Ben, Cleo, 3, *")
        self.see("list: Accounts", "label: 3")

    def read(self):
        assert self.server.find("INBOX", "SUBJECT", "Contract draft", "UNSEEN"), "listing has read the mail"
        self.open("Contract draft")
        self.see("*: Text of the mail", "label: I marked the two clauses*")
        self.see("list: Accounts", "label: 2")
        self.wait(lambda: self.server.find("INBOX", "SUBJECT", "Contract draft", "SEEN"), "the mark on the server")

    def search(self):
        self.wait(lambda: is_indexed("heavier"), "the text in the index")
        self.press("ctrl+f")
        self.see("text: Search", state="focused")
        self.type("heavier")
        self.press("Return")
        self.wait(lambda: ["print shop" in row for row in self.rows()] == [True], "the one mail with that word")
        self.open("Notes from the print shop")
        self.click("push button: Remove")
        self.see("list item: *Contract draft*")

    def save_an_attachment(self):
        self.open("Contract draft")
        self.see("*: Text of the mail", "label: Ada")  # which pushes the attachment down
        self.click("section: Contract.pdf", "push button: More")
        self.choose("Save as")
        saved = HOME / "Our contract.pdf"
        self.name_file(saved)
        mail = next(mail for mail in self.server.mails(SAM) if mail["Subject"].startswith("Contract draft"))
        content = next(mail.iter_attachments()).get_content().replace(b"\n", b"\r\n")  # as it travels
        self.wait(lambda: saved.exists() and saved.read_bytes() == content, "the file")
        self.turn_to("Zorvan")

    def reply_with_a_file(self):
        file = HOME / "Clauses.bin"
        file.write_bytes(os.urandom(200_000))
        self.press("ctrl+r")
        self.turn_to("*Contract draft* - Zorvan")
        self.see("*: Message text", "label: Sent from Zorvan")
        self.write("Both clauses are fine.")
        self.click("push button: Attach")
        self.name_file(file)
        self.turn_to("*Contract draft* - Zorvan")
        self.see("list: Attachments", "label: Clauses.bin")
        self.click("push button: Send")
        self.turn_to("Zorvan")

        reply = self.delivered("ada@example.org")
        question = next(mail for mail in self.server.mails(SAM) if mail["Subject"].startswith("Contract draft"))
        assert question["Message-ID"] in reply["References"], reply["References"]
        assert "Both clauses are fine." in text_of(reply) and "I marked the two" in text_of(reply), text_of(reply)
        files = {part.get_filename(): part.get_content() for part in reply.iter_attachments()}
        assert files == {file.name: file.read_bytes()}, list(files)
        self.see("list item: me, Ada, 2, *")
        self.see("section: Clauses.bin")

    def move(self):
        self.click("list item: *Your tickets*", button=3)
        self.choose("Move to", "Invoices")
        self.miss("list item: *Your tickets*")
        self.expect_folders("Your tickets", "Invoices")

    def delete(self):
        self.open("Lunch on Friday")
        self.click("list item: *studio visit*", button=3)  # selects that row, while the open mail stays
        self.wait(self.screen.menus, "the row's menu")
        self.press("Escape")
        self.wait(lambda: not self.screen.menus(), "the menu to go")
        self.click("push button: Move to Trash")
        self.miss("list item: *Lunch on Friday*")
        self.miss("heading: Lunch on Friday*")
        self.expect_folders("Lunch on Friday", "Trash")
        self.open("Notes from the print shop")
        self.press("Delete")
        self.miss("list item: *Notes from the print shop*")
        self.expect_folders("Notes from the print shop", "Trash")

    def add_a_contact(self):
        self.click("check box: Contacts")
        self.click("push button: Add contact")
        self.turn_to("Contact")
        self.fill("Family name", "Newcomer")
        self.fill("First name", "Hana")
        self.fill("Email", "hana@example.org")
        self.click("push button: Save")
        self.turn_to("Zorvan")
        self.see("list: Contacts", "list item: *Hana*")
        self.go_to("Inbox")

    def accept_an_invitation(self):
        self.open("Invitation: quarterly planning")
        self.click("push button: Accept")
        answer = next(part for part in self.delivered("dan@example.org").walk()
                      if part.get_content_type() == "text/calendar").get_content()
        lines = answer.replace("\r", "").replace("\n ", "").splitlines()
        assert {"METHOD:REPLY", "UID:planning@example.org"} <= set(lines), answer
        assert any("PARTSTAT=ACCEPTED" in line and line.endswith(SAM) for line in lines), answer

    def change_the_signature(self):
        self.click("push button: Settings")
        self.turn_to("Settings")
        self.click("check box: Mail")
        self.see("*: Signature", "label: Sent from Zorvan")
        self.click("*: Signature")
        self.press("ctrl+a", "BackSpace")
        self.type(SIGNATURE)
        self.see("*: Signature", f"label: {SIGNATURE}")
        self.click("push button: OK")
        self.turn_to("Zorvan")

    def find_the_sent_mail_on_the_server(self):
        # The program first waits a minute to learn whether the server files sent mail by itself.
        self.wait(lambda: self.server.find("Sent", "SUBJECT", "Contract draft"), "the reply's copy", 60 + PATIENCE)
        self.expect_folders("Contract draft", "INBOX", "Sent")

    def write_to_the_contact(self):
        self.begin_mail("hana@example.org", "Welcome", "Good to have you here.")
        self.press("ctrl+Return")
        self.turn_to("Zorvan")
        text = text_of(self.delivered("hana@example.org"))
        assert "Good to have you here." in text and SIGNATURE in text and "Sent from" not in text, text
        self.expect_folders("Welcome", "Sent")

    def lose_the_server(self):
        self.server.stop()
        self.open("Photos from the studio visit")
        self.see("*: Text of the mail", "label: These came out well*")
        self.click("push button: Star")
        self.see("list item: *studio visit, Star, *")
        self.open("Your statement")
        self.click("push button: Archive")
        self.miss("list item: *Your statement*")

    def get_the_server_back(self):
        self.server.start()
        self.wait(lambda: self.server.find("INBOX"), "the server")
        self.server.receive("While you were away")
        self.see("list item: *While you were away*")
        self.expect_folders("Your statement", "Archive")
        self.wait(lambda: self.server.find("INBOX", "SUBJECT", "studio visit", "FLAGGED"), "the star on the server")

    def quit_with_an_open_draft(self):
        self.begin_mail("ben@example.org", "Half a thought", "What if we began with")
        self.press("ctrl+q")
        self.turn_to("Do you want to save*")
        self.click("push button: Yes")
        self.expect_end()

    def start_again(self):
        self.server.receive("Overnight")
        self.start()
        for row in ("*Overnight*", "*While you were away*", "me, Ada, 2, *", "*studio visit, Star, *"):
            self.see(f"list item: {row}")
        assert not [row for row in self.rows() if any(gone in row for gone in ("tickets", "Lunch", "statement"))]
        for folder, subject in (("Sent", "Welcome"), ("Archive", "Your statement"), ("Trash", "Lunch on Friday")):
            self.go_to(folder)
            self.see(f"list item: *{subject}*")
        self.click("check box: Contacts")
        self.see("list: Contacts", "list item: *Hana*")
        self.go_to("Calendar")
        self.see("label: Quarterly planning")

    def finish_the_draft(self):
        self.go_to("Drafts")
        self.click("list item: *Half a thought*")
        self.turn_to("Half a thought - Zorvan")
        self.see("*: Message text", "label: What if we began with")
        self.click("push button: Send")
        self.turn_to("Zorvan")
        text = text_of(self.delivered("ben@example.org"))
        assert "What if we began with" in text and SIGNATURE in text, text
        self.miss("list item: *Half a thought*")
        self.go_to("Sent")
        self.see("list item: *Half a thought*")

    def go_home(self):
        self.begin_mail("ivy@example.org", "One more thing", "Until tomorrow.")
        self.press("ctrl+Return", "ctrl+q")
        with contextlib.suppress(subprocess.TimeoutExpired):
            self.program.wait(20)
        if self.program.poll() is None:
            self.press("ctrl+q")  # between two windows, nobody has the keyboard for a moment
        self.expect_end()
        wait_for(lambda: self.server.mails("ivy@example.org"), "the mail that was just sent", PATIENCE)
        for user in ("ada", "ben", "dan", "hana", "ivy"):
            assert len(self.server.find("INBOX", user=f"{user}@example.org")) == 1, f"mail to {user} went out twice"

    STEPS = [first_start, sign_in, list_the_inbox, read, search, save_an_attachment, reply_with_a_file, move, delete,
             add_a_contact, accept_an_invitation, change_the_signature, find_the_sent_mail_on_the_server,
             write_to_the_contact, lose_the_server, get_the_server_back, quit_with_an_open_draft, start_again,
             finish_the_draft, go_home]


def report(day, step):
    traceback.print_exc(limit=4, file=sys.stdout)
    with contextlib.suppress(Exception):
        print("".join(f"Window {window.name!r}\n{window.outline(1)}" for window in day.reader.windows()))
    picture = pathlib.Path(f"day-{os.getpid()}.png").absolute()
    day.screen.ask("import", "-window", "root", picture)
    day.log.seek(0)
    print(day.log.read()[-20_000:])
    print(f"FAILED in the step {step!r}. The screen is in {picture}")


def main():
    signal.signal(signal.SIGTERM, lambda *_: sys.exit("ended from outside"))
    with contextlib.ExitStack() as stack:
        def own(thing):
            return stack.enter_context(contextlib.closing(thing))

        day = own(Day(own(Screen()), own(Reader()), own(Server()), own(tempfile.TemporaryFile("w+", errors="replace"))))
        day.screen.wait_until_ready()
        for step in Day.STEPS:
            name, began = step.__name__.replace("_", " "), time.monotonic()
            try:
                step(day)
            except Exception:
                report(day, name)
                return 1
            print(f"{time.monotonic() - began:5.1f} s  {name}", flush=True)
    return 0


if __name__ == "__main__":
    sys.exit(main())
