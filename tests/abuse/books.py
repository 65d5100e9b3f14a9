"""What the program has stored, beside what the server has."""

import json
import os
import sqlite3
import subprocess

FLAGS = {"\\Seen": 1, "\\Answered": 2, "\\Flagged": 4}


def on_server(user):
    """The names of the folders, and each mail's folder, UID and flags."""
    def ask(*arguments):
        command = [*os.environ["DOVEADM"].split(), "-f", "tab", *arguments]
        return subprocess.run(command, capture_output=True, text=True, check=True).stdout.splitlines()[1:]

    mails = (line.split("\t") for line in ask("fetch", "-u", user, "mailbox uid flags", "all"))
    return {(folder, int(uid), sum(FLAGS.get(flag, 0) for flag in flags.split())) for folder, uid, flags in mails} | {
        (folder,) for folder in ask("mailbox", "list", "-u", user)}


def stored(account, theirs):
    """A mail to oneself lies in two folders and is one here, with one set of marks: those aren't compared."""
    marks = {row[:2]: row[2] for row in theirs if len(row) == 3}
    with sqlite3.connect(f"file:{account / 'emails.db'}?mode=ro", uri=True) as store:
        mails = store.execute("""select m_folderName, emailUID, mail.m_flags,
                (select count(*) from emailFolderLinkBean_t where emailRecordId = contentid)
            from emailFolderLinkBean_t join emailFolderBean_t f on f.recordid = folderId
            join emailContentBean_t mail on contentid = emailRecordId""")
        return {(folder, uid, flags if places == 1 else marks.get((folder, uid), flags))
                for folder, uid, flags, places in mails} | set(
            store.execute("select m_folderName from emailFolderBean_t"))


def differences(data):
    """By account, what only one of the two has: "+" is the program's."""
    found = {}
    for file in data.glob("*/account.json"):
        user = json.loads(file.read_text("latin-1"))["email"]
        theirs = on_server(user)
        mine = stored(file.parent, theirs)
        if mine != theirs:
            found[user] = [("+", *row) for row in mine - theirs] + [("-", *row) for row in theirs - mine]
    return found
