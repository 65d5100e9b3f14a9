"""A provider's IMAP and SMTP server on the loopback address, with labels as at the largest one, or with plain folders and limits."""
import base64, email, email.utils, re, select, socket, sys, threading, time

MONTHS = "Jan Feb Mar Apr May Jun Jul Aug Sep Oct Nov Dec".split()
GMAIL_CAPS = "IMAP4rev1 UNSELECT IDLE NAMESPACE QUOTA ID XLIST CHILDREN X-GM-EXT-1 UIDPLUS COMPRESS=DEFLATE ENABLE MOVE CONDSTORE ESEARCH UTF8=ACCEPT LIST-EXTENDED LIST-STATUS LITERAL- SPECIAL-USE APPENDLIMIT=35651584"
GUEST_CAPS = "IMAP4rev1 UNSELECT IDLE NAMESPACE QUOTA ID XLIST CHILDREN X-GM-EXT-1 XYZZY SASL-IR AUTH=XOAUTH2 AUTH=PLAIN AUTH=PLAIN-CLIENTTOKEN AUTH=OAUTHBEARER"
GMAIL = {"INBOX": "", "[Gmail]": "\\Noselect", "[Gmail]/All Mail": "\\All", "[Gmail]/Drafts": "\\Drafts", "[Gmail]/Important": "\\Important", "[Gmail]/Sent Mail": "\\Sent",
         "[Gmail]/Spam": "\\Junk", "[Gmail]/Starred": "\\Flagged", "[Gmail]/Trash": "\\Trash"}
GERMAN = {"INBOX": "", "[Gmail]": "\\Noselect", "[Gmail]/Alle Nachrichten": "\\All", "[Gmail]/Entw&APw-rfe": "\\Drafts", "[Gmail]/Wichtig": "\\Important", "[Gmail]/Gesendet": "\\Sent",
          "[Gmail]/Spam": "\\Junk", "[Gmail]/Markiert": "\\Flagged", "[Gmail]/Papierkorb": "\\Trash"}


class Mail:
    def __init__(self, raw, date, flags=()):
        self.raw, self.date, self.flags = raw, date, set(flags)
        self.msg = email.message_from_bytes(raw)
        self.id = (self.msg["Message-ID"] or "").strip()


class Folder:
    count = 0
    def __init__(self, name, use):
        Folder.count += 1
        self.name, self.use, self.validity, self.next, self.mails = name, use, 1000 + Folder.count, 1, {}  # uid: mail
        self.deleted = set()  # uids marked
        self.hidden = False  # from lists

    def uid_of(self, mail):
        return next((uid for uid, m in self.mails.items() if m is mail), None)

    def add(self, mail):
        uid = self.uid_of(mail)
        if uid is None:
            uid, self.next = self.next, self.next + 1
            self.mails[uid] = mail
        return uid

    def drop(self, mail):
        if uid := self.uid_of(mail):
            del self.mails[uid]
            self.deleted.discard(uid)


def q(text):
    if text is None: return "NIL"
    return '"' + str(text).replace("\\", "\\\\").replace('"', '\\"').replace("\r\n", "") + '"'


def raw_payload(part):
    text = part.get_payload()
    return text.encode("ascii", "surrogateescape") if isinstance(text, str) else b""


def structure(part):
    def params(pairs):
        return "(" + " ".join(f"{q(k.upper())} {q(v)}" for k, v in pairs) + ")" if pairs else "NIL"
    main, sub = part.get_content_maintype(), part.get_content_subtype()
    own = [(k, email.utils.collapse_rfc2231_value(v)) for k, v in (part.get_params() or [])[1:]] if part["Content-Type"] else []
    disp = "NIL"
    if part["Content-Disposition"]:
        pairs = part.get_params(header="content-disposition")
        disp = f"({q(pairs[0][0].upper())} {params([(k, email.utils.collapse_rfc2231_value(v)) for k, v in pairs[1:]])})"
    if part.is_multipart() and main == "multipart":
        return "(" + "".join(structure(p) for p in part.get_payload()) + f" {q(sub.upper())} {params(own)} {disp} NIL)"
    body = raw_payload(part)
    if main == "message": main, sub = "application", "octet-stream"
    text = f"({q(main.upper())} {q(sub.upper())} {params(own)} {q(part['Content-ID'])} NIL {q((part['Content-Transfer-Encoding'] or '7BIT').upper())} {len(body)}"
    if main == "text": text += f" {body.count(bytes([10]))}"
    return text + f" NIL {disp} NIL)"


def find_part(msg, path):
    part = msg
    for step in path:
        if part.is_multipart(): part = part.get_payload()[step - 1]
        elif step != 1: return None
    return part


class Account:
    def __init__(self, folders=GMAIL, labels=True, caps=GMAIL_CAPS, separator="/", guest=GUEST_CAPS, files_sent=True, address="sam@example.org"):
        self.lock = threading.RLock()
        self.labels, self.caps, self.guest, self.separator, self.files_sent, self.address = labels, caps, guest, separator, files_sent, address
        self.folders = {name: Folder(name, use) for name, use in folders.items()}
        self.log, self.sessions, self.max, self.refuse_login, self.on_command, self.idle_limit = [], [], 99, None, None, None
        self.threads, self.ids, self.sent, self.count = {}, {}, [], 1790000000000000000
        self.password, self.smtp_rewrites_id = "secret", False
        self.listeners = [socket.create_server(("127.0.0.1", 0)) for _ in range(2)]
        self.imap, self.smtp = (l.getsockname()[1] for l in self.listeners)
        for listener, kind in zip(self.listeners, (Imap, Smtp)):
            threading.Thread(target=self.serve, args=(listener, kind), daemon=True).start()

    def serve(self, listener, kind):
        while True:
            try: sock, _ = listener.accept()
            except OSError: return
            threading.Thread(target=kind(self, sock).run, daemon=True).start()

    def close(self):
        for l in self.listeners: l.close()
        self.cut()

    def cut(self, word=None):
        for s in list(self.sessions):
            try:
                if word: s.sock.sendall(f"* BYE {word}\r\n".encode())
                s.sock.shutdown(2)
            except OSError: pass

    def by_use(self, use):
        return next((f for f in self.folders.values() if f.use == use), None)

    # what a mail's place means
    def put(self, mail, folder):
        """Into a folder, as COPY and APPEND do. Returns the new UID."""
        if not self.labels:
            copy = Mail(mail.raw, mail.date, mail.flags) if any(m is mail for f in self.folders.values() for m in f.mails.values()) else mail
            return folder.add(copy)
        if mail not in self.ids:
            self.count += 1
            refs = re.findall(r"<[^>]+>", f"{mail.msg['References'] or ''} {mail.msg['In-Reply-To'] or ''}")
            thread = next((self.threads[r] for r in refs if r in self.threads), self.count)
            self.threads[mail.id] = thread
            self.ids[mail] = self.count, thread
        everything = self.by_use("\\All")
        if folder.use in ("\\Trash", "\\Junk"):
            for f in self.folders.values():
                if f is not folder and f.use != "\\Flagged": f.drop(mail)
            return folder.add(mail)
        for use in ("\\Trash", "\\Junk"): self.by_use(use).drop(mail)
        everything.add(mail)
        return folder.add(mail)

    def remove(self, mail, folder):
        """As EXPUNGE does."""
        uid = folder.uid_of(mail)
        if uid is None: return
        folder.drop(mail)
        if self.labels and folder.use == "\\All":  # the default setting archives: it stays, and comes back
            folder.add(mail)
        if self.labels and folder.use == "\\Flagged": mail.flags.discard("\\Flagged")

    def flagged(self, mail):
        if self.labels:
            star = self.by_use("\\Flagged")
            star.add(mail) if "\\Flagged" in mail.flags and self.by_use("\\All").uid_of(mail) else star.drop(mail)

    # for scenes
    def save(self, subject, folder="INBOX", sender="Gia Example <gia@example.org>", to=None, head="", ago=0, text="A few words.", id=None, flags=(), also=()):
        id = id or email.utils.make_msgid(domain="example.org")
        when = time.time() - ago
        raw = (f"From: {sender}\nTo: {to or self.address}\nSubject: {subject}\nDate: {email.utils.formatdate(when)}\nMessage-ID: {id}\n{head}\n{text}\n").replace("\n", "\r\n").encode()
        with self.lock:
            mail = Mail(raw, when, flags)
            self.put(mail, self.folders[folder])
            for other in also: self.put(mail, self.folders[other])
            self.flagged(mail)
        return id

    def where(self, subject):
        with self.lock:
            return sorted(f.name for f in self.folders.values() for m in f.mails.values() if subject in str(m.msg["Subject"]))

    def mail(self, subject):
        with self.lock:
            return next((m for f in self.folders.values() for m in f.mails.values() if subject in str(m.msg["Subject"])), None)

    def move(self, subject, source, target):
        with self.lock:
            for m in [m for m in self.folders[source].mails.values() if subject in str(m.msg["Subject"])]:
                self.put(m, self.folders[target]); 
                if self.folders[source] is not self.folders[target]: self.folders[source].drop(m)

    def unseen(self, folder="INBOX"):
        with self.lock: return sum("\\Seen" not in m.flags for m in self.folders[folder].mails.values())

    def said(self, *words, since=0):
        return [(round(t, 1), s, l) for t, s, l in self.log if t >= since and all(w.lower() in l.lower() for w in words)]


class Bye(Exception): pass


class Imap:
    serial = 0
    def __init__(self, account, sock):
        self.a, self.sock, self.buffer, self.folder, self.view, self.seen = account, sock, b"", None, [], {}
        Imap.serial += 1
        self.n, self.signed = Imap.serial, False
        sock.setsockopt(socket.IPPROTO_TCP, socket.TCP_NODELAY, 1)

    def send(self, text):
        self.out.append(text if isinstance(text, bytes) else text.encode("utf-8", "surrogateescape"))

    def flush(self):
        data, self.out = b"".join(self.out), []
        if data: self.sock.sendall(data)

    def read(self, count=None):
        while (count is None and b"\r\n" not in self.buffer) or (count is not None and len(self.buffer) < count):
            ready = select.select([self.sock], [], [], self.a.idle_limit if self.signed else 60)[0]
            if not ready:
                self.sock.sendall(b"* BYE Session expired, please login again.\r\n")
                raise Bye("idle")
            data = self.sock.recv(65536)
            if not data: raise Bye("closed")
            self.buffer += data
        end = self.buffer.index(b"\r\n") + 2 if count is None else count
        data, self.buffer = self.buffer[:end], self.buffer[end:]
        return data

    def command(self):
        line = self.read()[:-2]
        literals = []
        while match := re.search(rb"\{(\d+)(\+?)\}$", line):
            if not match[2]: self.sock.sendall(b"+ go ahead\r\n")
            literals.append(self.read(int(match[1])))
            line = line[:match.start()] + b"\0%d\0" % (len(literals) - 1) + self.read()[:-2]
        return line.decode("utf-8", "surrogateescape"), literals

    def run(self):
        self.out = []
        self.a.sessions.append(self)
        try:
            self.send(f"* OK Gimap ready for requests from 127.0.0.1\r\n" if self.a.labels else "* OK [CAPABILITY %s] ready\r\n" % self.a.guest); self.flush()
            while True:
                line, literals = self.command()
                shown = re.sub(r'(LOGIN \S+) .*', r"\1 ...", line)
                self.a.log.append((time.time(), self.n, shown[:300]))
                tag, _, rest = line.partition(" ")
                words = rest.split(" ", 1)
                name, args = words[0].upper(), words[1] if len(words) > 1 else ""
                if name == "UID":
                    words = args.split(" ", 1)
                    name, args = "UID " + words[0].upper(), words[1] if len(words) > 1 else ""
                forced = self.a.on_command and self.signed and self.a.on_command(self, name, args)
                if forced:
                    self.a.log.append((time.time(), self.n, "   -> " + forced))
                    if forced.startswith("BYE"):
                        self.send(f"* {forced}\r\n"); self.flush(); raise Bye("forced")
                    self.send(f"{tag} {forced}\r\n"); self.flush(); continue
                if name == "IDLE" and self.signed:
                    answer = self.do(tag, name, args, literals)
                    self.send(f"{tag} {answer}\r\n"); self.flush(); continue
                with self.a.lock:
                    answer = self.do(tag, name, args, literals)
                    if answer and name not in ("FETCH", "STORE", "SEARCH"): self.news()
                if answer:
                    if not answer.startswith("OK"): self.a.log.append((time.time(), self.n, "   -> " + answer))
                    self.send(f"{tag} {answer}\r\n"); self.flush()
                if name == "LOGOUT": break
        except (Bye, OSError) as e:
            self.a.log.append((time.time(), self.n, f"   -- ended: {e}"))
        finally:
            if self in self.a.sessions: self.a.sessions.remove(self)
            self.sock.close()

    def news(self):
        if not self.folder: return
        here = self.folder.mails
        for i in range(len(self.view) - 1, -1, -1):
            if self.view[i] not in here:
                self.send(f"* {i + 1} EXPUNGE\r\n"); del self.view[i]
        fresh = [u for u in here if u not in set(self.view)]
        if fresh:
            self.view += sorted(fresh)
            self.send(f"* {len(self.view)} EXISTS\r\n")
            for u in fresh: self.seen[u] = set(here[u].flags)
        for i, u in enumerate(self.view):
            if self.seen.get(u) != here[u].flags:
                self.seen[u] = set(here[u].flags)
                self.send(f"* {i + 1} FETCH (UID {u} FLAGS ({' '.join(sorted(here[u].flags))}))\r\n")

    def name(self, text, literals):
        text = text.strip()
        if m := re.match(r"\0(\d+)\0", text): return literals[int(m[1])].decode()
        if text.startswith('"'): return re.sub(r"\\(.)", r"\1", re.match(r'"((?:[^"\\]|\\.)*)"', text)[1])
        return text.split(" ")[0]

    def find(self, name):
        return self.a.folders.get("INBOX" if name.upper() == "INBOX" else name)

    def set(self, text):
        top = max(self.view, default=0)
        wanted = []
        for piece in text.split(","):
            lo, _, hi = piece.partition(":")
            lo = top if lo == "*" else int(lo)
            hi = top if hi == "*" else int(hi or lo)
            lo, hi = min(lo, hi), max(lo, hi)
            wanted += [u for u in self.view if lo <= u <= hi]
        return sorted({u for u in wanted if u in self.folder.mails})

    def do(self, tag, name, args, literals):
        a = self.a
        if name == "CAPABILITY":
            self.send(f"* CAPABILITY {a.caps if self.signed else a.guest}\r\n"); return "OK done"
        if name == "NOOP" or name == "CHECK": return "OK done"
        if name == "ID": self.send('* ID ("name" "GImap" "vendor" "Example")\r\n'); return "OK Success"
        if name == "LOGOUT": self.send("* BYE LOGOUT Requested\r\n"); return "OK bye"
        if name in ("LOGIN", "AUTHENTICATE"):
            if a.refuse_login and (r := a.refuse_login(self)): return r
            if sum(s.signed for s in a.sessions) >= a.max: return "NO [ALERT] Too many simultaneous connections. (Failure)"
            if name == "LOGIN" and not args.endswith(q(a.password)): return "NO [AUTHENTICATIONFAILED] Invalid credentials (Failure)"
            self.signed = True
            if a.labels:
                self.send(f"* CAPABILITY {a.caps}\r\n"); return f"OK {a.address} authenticated (Success)"
            return f"OK [CAPABILITY {a.caps}] LOGIN completed."
        if not self.signed: return "BAD Unknown command"
        if name == "NAMESPACE": self.send(f'* NAMESPACE (("" "{a.separator}")) NIL NIL\r\n'); return "OK Success"
        if name in ("LIST", "XLIST", "LSUB"):
            pattern = self.name(re.sub(r'^"[^"]*" ', "", args), literals)
            for f in a.folders.values():
                if pattern not in ("*", f.name) or f.hidden or ("RETURN (SPECIAL-USE)" in args and not f.use): continue
                kids = any(o.startswith(f.name + a.separator) for o in a.folders)
                use = f.use if "SPECIAL-USE" in a.caps or f.use == "\\Noselect" else ""
                self.send(f'* LIST (\\Has{"" if kids else "No"}Children{" " + use if use else ""}) "{a.separator}" "{f.name}"\r\n')
            return "OK Success"
        if name in ("SELECT", "EXAMINE"):
            self.folder = None
            f = self.find(self.name(args, literals))
            if not f or f.use == "\\Noselect": return "NO [NONEXISTENT] Unknown Mailbox: (Failure)"
            self.folder, self.view = f, sorted(f.mails)
            self.seen = {u: set(m.flags) for u, m in f.mails.items()}
            self.send(f"* FLAGS (\\Answered \\Flagged \\Draft \\Deleted \\Seen $Forwarded)\r\n* OK [PERMANENTFLAGS (\\Answered \\Flagged \\Draft \\Deleted \\Seen \\*)] Flags permitted.\r\n"
                      f"* OK [UIDVALIDITY {f.validity}] UIDs valid.\r\n* {len(self.view)} EXISTS\r\n* 0 RECENT\r\n* OK [UIDNEXT {f.next}] Predicted next UID.\r\n")
            return f"OK [READ-WRITE] {f.name} selected. (Success)"
        if name == "STATUS":
            f = self.find(self.name(args, literals))
            if not f: return "NO [NONEXISTENT] Unknown Mailbox: (Failure)"
            self.send(f'* STATUS "{f.name}" (MESSAGES {len(f.mails)} UIDNEXT {f.next} UIDVALIDITY {f.validity} UNSEEN {a.unseen(f.name)})\r\n'); return "OK Success"
        if name == "CREATE":
            n = self.name(args, literals)
            if n in a.folders: return "NO [ALREADYEXISTS] Duplicate folder name " + n + " (Failure)"
            a.folders[n] = Folder(n, ""); return "OK Success"
        if name == "DELETE":
            n = self.name(args, literals)
            if n not in a.folders: return "NO [NONEXISTENT] (Failure)"
            del a.folders[n]; return "OK Success"
        if name == "RENAME":
            old = self.name(args, literals); new = self.name(args[len(q(old)):], literals)
            a.folders[new] = a.folders.pop(old); a.folders[new].name = new; return "OK Success"
        if name == "APPEND":
            f = self.find(self.name(args, literals))
            if not f: return "NO [TRYCREATE] (Failure)"
            flags = re.search(r"\((.*?)\)", args)
            mail = Mail(literals[-1], time.time(), flags[1].split() if flags else ())
            uid = a.put(mail, f)
            return f"OK [APPENDUID {f.validity} {uid}] (Success)"
        if name == "IDLE":
            if "IDLE" not in a.caps: return "BAD no"
            self.send("+ idling\r\n"); self.flush()
            begin = time.time()
            while b"\r\n" not in self.buffer:
                with a.lock: self.news()
                self.flush()
                if a.idle_limit and time.time() - begin > a.idle_limit:
                    self.send("* BYE Session expired, please login again.\r\n"); self.flush(); raise Bye("idle")
                if select.select([self.sock], [], [], .2)[0]:
                    data = self.sock.recv(4096)
                    if not data: raise Bye("closed in idle")
                    self.buffer += data
            self.read(); return "OK IDLE terminated (Success)"
        if not self.folder: return "BAD Not selected"
        f = self.folder
        if name == "UID SEARCH":
            uids = sorted(u for u in self.view if u in f.mails)
            if m := re.search(r"\b(UN)?DELETED\b", args, re.I): uids = [u for u in uids if (u in f.deleted) != bool(m[1])]
            elif m := re.search(r'HEADER "?([\w-]+)"? (.*)', args, re.I):
                what = self.name(m[2], literals).strip("<>"); uids = [u for u in uids if what in str(f.mails[u].msg[m[1]] or "")]
            for no, flag in re.findall(r"\b(UN)?(SEEN|FLAGGED|ANSWERED)\b", args.upper()): uids = [u for u in uids if ("\\" + flag.capitalize() in f.mails[u].flags) != bool(no)]
            self.send("* SEARCH" + "".join(f" {u}" for u in uids) + "\r\n"); return "OK SEARCH completed (Success)"
        if name == "UID FETCH":
            which, items = args.split(" ", 1)
            for u in self.set(which): self.fetch(u, f.mails[u], items.upper(), f)
            return "OK Success"
        if name == "UID STORE":
            which, how, flags = args.split(" ", 2)
            words = flags.strip("()").split()
            for u in self.set(which):
                mail, add = f.mails[u], how.startswith("+")
                for word in words:
                    if word == "\\Deleted":
                        f.deleted.add(u) if add else f.deleted.discard(u)
                    elif add: mail.flags.add(word)
                    else: mail.flags.discard(word)
                self.seen[u] = set(mail.flags)
                a.flagged(mail)
                if a.labels and u in f.deleted: self.expunge([u])  # expunges at once, by default
            return "OK Success"
        if name == "UID EXPUNGE":
            if "UIDPLUS" not in a.caps: return "BAD Unknown command"
            self.expunge([u for u in self.set(args) if u in f.deleted]); return "OK Success"
        if name == "EXPUNGE" or name == "CLOSE":
            self.expunge([u for u in self.view if u in f.deleted]); return "OK Success"
        if name in ("UID COPY", "UID MOVE"):
            if name == "UID MOVE" and "MOVE" not in a.caps.split(): return "BAD Unknown command"
            which, target = args.split(" ", 1)
            to = self.find(self.name(target, literals))
            if not to: return "NO [TRYCREATE] No folder (Failure)"
            uids = self.set(which)
            mails = [f.mails[u] for u in uids]
            new = [a.put(m, to) for m in mails]
            if name == "UID MOVE":
                for m in mails:
                    if to is not f: f.drop(m)
            if not uids: return "OK No matching messages (Success)"
            return f"OK [COPYUID {to.validity} {','.join(map(str, uids))} {','.join(map(str, new))}] (Success)" if "UIDPLUS" in a.caps else "OK done"
        return "BAD Unknown command"

    def expunge(self, uids):
        for u in uids:
            if u in self.folder.mails: self.a.remove(self.folder.mails[u], self.folder)

    def fetch(self, uid, mail, items, f):
        out = [f"UID {uid}".encode()]
        if "FLAGS" in items:
            flags = sorted(mail.flags | ({"\\Deleted"} if uid in f.deleted else set()))
            out.append(f"FLAGS ({' '.join(flags)})".encode())
        if "INTERNALDATE" in items:
            t = time.gmtime(mail.date)
            out.append(f'INTERNALDATE "{t.tm_mday:02}-{MONTHS[t.tm_mon - 1]}-{t.tm_year} {t.tm_hour:02}:{t.tm_min:02}:{t.tm_sec:02} +0000"'.encode())
        if "RFC822.SIZE" in items: out.append(f"RFC822.SIZE {len(mail.raw)}".encode())
        if "X-GM-MSGID" in items: out.append(f"X-GM-MSGID {self.a.ids[mail][0]}".encode())
        if "X-GM-THRID" in items: out.append(f"X-GM-THRID {self.a.ids[mail][1]}".encode())
        if "BODYSTRUCTURE" in items: out.append(b"BODYSTRUCTURE " + structure(mail.msg).encode("utf-8", "surrogateescape"))
        for peek, section in re.findall(r"BODY(\.PEEK)?\[([^\]]*)\]", items):
            head = mail.raw[:mail.raw.find(b"\r\n\r\n") + 4]
            if section == "": data = mail.raw
            elif section == "HEADER": data = head
            elif section == "TEXT": data = mail.raw[len(head):]
            elif section.startswith("HEADER.FIELDS"):
                names = re.search(r"\((.*)\)", section)[1].lower().split()
                fields = re.findall(rb"[^\r\n]+\r\n(?:[ \t][^\r\n]*\r\n)*", head)
                data = b"".join(x for x in fields if x.split(b":")[0].decode("latin-1").lower() in names) + b"\r\n"
            else:
                steps = section.split(".")
                mime = steps[-1] == "MIME"
                part = find_part(mail.msg, [int(s) for s in steps if s.isdigit()])
                if part is None: data = b""
                elif mime: data = "".join(f"{k}: {v}\r\n" for k, v in part.items()).encode("utf-8", "surrogateescape") + b"\r\n"
                elif part.is_multipart(): data = b""
                else: data = raw_payload(part)
            out.append(f"BODY[{section}] {{{len(data)}}}\r\n".encode() + data)
        self.send(f"* {self.view.index(uid) + 1} FETCH (".encode() + b" ".join(out) + b")\r\n")


class Smtp:
    def __init__(self, account, sock): self.a, self.f, self.sock = account, sock.makefile("rwb"), sock

    def say(self, text): self.f.write(text.encode() + b"\r\n"); self.f.flush()

    def run(self):
        a, to = self.a, []
        try:
            self.say("220 smtp ready")
            while line := self.f.readline().decode("latin-1").strip():
                word = line.upper()
                if word.startswith("EHLO"): self.say("250-smtp at your service\r\n250-SIZE 35882577\r\n250-8BITMIME\r\n250-AUTH LOGIN PLAIN\r\n250-ENHANCEDSTATUSCODES\r\n250 PIPELINING")
                elif word.startswith("AUTH PLAIN"):
                    if len(line.split()) < 3: self.say("334 "); self.f.readline()
                    self.say("235 2.7.0 Accepted")
                elif word.startswith("AUTH LOGIN"):
                    self.say("334 VXNlcm5hbWU6"); self.f.readline(); self.say("334 UGFzc3dvcmQ6"); self.f.readline(); self.say("235 2.7.0 Accepted")
                elif word.startswith("MAIL"): to = []; self.say("250 2.1.0 OK")
                elif word.startswith("RCPT"): to.append(re.search(r"<(.*?)>", line)[1]); self.say("250 2.1.5 OK")
                elif word.startswith("DATA"):
                    self.say("354 Go ahead"); data = b""
                    while (more := self.f.readline()) != b".\r\n": data += more[1:] if more.startswith(b".") else more
                    self.take(data, to); self.say("250 2.0.0 OK")
                elif word.startswith("QUIT"): self.say("221 2.0.0 closing"); break
                else: self.say("250 2.0.0 OK" if word.startswith(("RSET", "NOOP")) else "502 5.5.1 Unrecognized command")
        except (OSError, ValueError): pass
        finally: self.sock.close()

    def take(self, data, to):
        a = self.a
        if a.smtp_rewrites_id: data = re.sub(rb"(?im)^Message-ID:.*\r\n", f"Message-ID: {email.utils.make_msgid(domain='prod.outlook.example')}\r\n".encode(), data, 1)
        a.sent.append((to, data))
        with a.lock:
            if a.labels:
                mail = Mail(data, time.time(), {"\\Seen"})
                a.put(mail, a.by_use("\\Sent"))
                if a.address in to: mail.flags.discard("\\Seen"); a.put(mail, a.folders["INBOX"])
            else:
                if a.files_sent: a.put(Mail(data, time.time(), {"\\Seen"}), next(f for f in a.folders.values() if "sent" in f.name.lower() or "gesendet" in f.name.lower()))
                if a.address in to: a.put(Mail(data, time.time()), a.folders["INBOX"])


def listing(account):
    """A line for each mail in each folder, with its marks."""
    with account.lock:
        return "\n".join(f"{f.name}/{m.msg['Subject']}{' read' if chr(92) + 'Seen' in m.flags else ''}{' starred' if chr(92) + 'Flagged' in m.flags else ''}"
                         for f in account.folders.values() for m in f.mails.values())


if __name__ == "__main__":  # with the arguments of Account; answers one expression for each connection
    control = socket.create_server(("127.0.0.1", int(sys.argv[1])))
    account = eval(f"Account({sys.argv[2]})")
    while True:
        asked, _ = control.accept()
        with asked:
            if expression := asked.makefile("r").readline(): asked.sendall(str(eval(expression)).encode())
