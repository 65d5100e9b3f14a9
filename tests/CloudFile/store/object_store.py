"""An object store for tests: object_store.py FOLDER PORT ACCESS_KEY SECRET_KEY

It checks every signature, and keeps its objects below FOLDER/objects. Each request is a line of FOLDER/log, with the
name of its step: list, initiate, part1, part2 ..., parts, complete, put, get. While FOLDER/fault holds a step and a
word, that step goes wrong in that way."""
import calendar
import hashlib
import hmac
import http.server
import json
import os
import pathlib
import shutil
import sys
import time
import uuid
from urllib.parse import parse_qsl, quote, unquote, urlsplit

FOLDER, PORT, ACCESS_KEY, SECRET_KEY = pathlib.Path(sys.argv[1]), int(sys.argv[2]), sys.argv[3], sys.argv[4]
OBJECTS, UPLOADS = FOLDER / "objects", FOLDER / "uploads"
TIME = "%Y-%m-%dT%H:%M:%SZ"


class Refusal(Exception):
    pass


def keyed(key, text):
    return hmac.new(key.encode(), text.encode(), hashlib.sha256).hexdigest()


def fault_of(step):
    try:
        name, _, word = (FOLDER / "fault").read_bytes().decode().partition(" ")
    except FileNotFoundError:
        return None
    return word if name == step else None


class Request(http.server.BaseHTTPRequestHandler):
    protocol_version = "HTTP/1.1"

    def log_message(self, *_):
        pass

    def serve(self):
        self.close_connection = True
        target = urlsplit(self.path)
        self.key = unquote(target.path).lstrip("/")
        self.query = dict(parse_qsl(target.query, keep_blank_values=True))
        step = self.step()
        with open(FOLDER / "log", "a") as log:
            log.write(step + "\n")
        while fault_of(step) == "stall":
            time.sleep(0.01)
        self.fault = fault_of(step)
        try:
            if self.fault == "refuse":  # without having read the body
                raise Refusal(403, "AccessDenied")
            self.body = self.rfile.read(int(self.headers.get("Content-Length", 0)))
            if len(self.body) < int(self.headers.get("Content-Length", 0)):
                return
            if self.fault == "login":
                return self.answer(200, b"<html><form>Please sign in</form></html>")
            if self.fault and self.fault.startswith("say "):
                return self.wfile.write(self.fault[4:].encode())
            self.check_signature()
            getattr(self, "on_" + step.rstrip("0123456789"))()
        except Refusal as refusal:
            self.answer(refusal.args[0], {"code": refusal.args[1], "message": "No.", "requestId": "r1"})

    do_GET = do_PUT = do_POST = serve

    def step(self):
        if "uploadId" in self.query:
            return {"PUT": "part" + self.query.get("partNumber", ""), "GET": "parts", "POST": "complete"}[self.command]
        return "initiate" if "uploads" in self.query else self.command.lower() if self.key else "list"

    def check_signature(self):
        in_query = self.query.pop("authorization", "")
        fields = self.headers.get("Authorization", in_query).split("/")
        if len(fields) != 6 or fields[:2] != ["bce-auth-v1", ACCESS_KEY]:
            raise Refusal(403, "InvalidAccessKeyId")
        if calendar.timegm(time.strptime(fields[2], TIME)) + int(fields[3]) < time.time():
            raise Refusal(403, "RequestExpired")
        query = sorted(f"{quote(name, '')}={quote(value, '')}" for name, value in self.query.items())
        headers = [f"{name}:{quote(self.headers[name], '')}" for name in fields[4].split(";")]
        request = "\n".join([self.command, quote("/" + self.key), "&".join(query), *headers])
        if fields[5] != keyed(keyed(SECRET_KEY, "/".join(fields[:4])), request):
            raise Refusal(403, "SignatureDoesNotMatch")

    def answer(self, status, body, e_tag=None):
        body = body if isinstance(body, bytes) else json.dumps(body).encode()
        self.send_response(status)
        self.send_header("Content-Length", str(len(body)))
        if e_tag:
            self.send_header("ETag", f'"{e_tag}"')
        if self.fault == "cut" and not body:
            return self.flush_headers()
        self.end_headers()
        self.wfile.write(body[: len(body) // 2] if self.fault == "cut" else body)

    def upload(self):
        folder = UPLOADS / self.query["uploadId"]
        if not folder.is_dir():
            raise Refusal(404, "NoSuchUpload")
        return folder

    def keep(self, pieces):
        new = FOLDER / uuid.uuid4().hex
        with open(new, "wb") as file:
            file.writelines(pieces)
        (OBJECTS / self.key).parent.mkdir(parents=True, exist_ok=True)
        os.replace(new, OBJECTS / self.key)

    def on_list(self):
        files = [(path, path.stat()) for path in (OBJECTS / self.query["prefix"]).rglob("*") if path.is_file()]
        contents = [{"key": str(path.relative_to(OBJECTS)), "size": status.st_size,
                     "lastModified": time.strftime(TIME, time.gmtime(status.st_mtime))} for path, status in files]
        while fault_of("list") == "late":
            (FOLDER / "listed").touch()
            time.sleep(0.01)
        self.answer(200, {"contents": contents})

    def on_initiate(self):
        name = uuid.uuid4().hex
        (UPLOADS / name).mkdir(parents=True)
        self.answer(200, {"key": self.key, "uploadId": name})

    def on_part(self):
        part, e_tag = self.upload() / self.query["partNumber"], uuid.uuid4().hex
        part.write_bytes(self.body)
        part.with_suffix(".tag").write_text(e_tag)
        self.answer(200, b"", e_tag)

    def parts(self):
        return [{"partNumber": int(tag.stem), "eTag": tag.read_text()}
                for tag in sorted(self.upload().glob("*.tag"), key=lambda tag: int(tag.stem))]

    def on_parts(self):
        self.answer(200, {"parts": self.parts()[::-1]})

    def on_complete(self):
        parts = json.loads(self.body)["parts"]
        if parts != self.parts():
            raise Refusal(400, "InvalidPart")
        self.keep((self.upload() / str(part["partNumber"])).read_bytes() for part in parts)
        shutil.rmtree(self.upload())
        self.answer(200, {"key": self.key})

    def on_put(self):
        self.keep([self.body])
        self.answer(200, b"")

    def on_get(self):
        if not (OBJECTS / self.key).is_file():
            raise Refusal(404, "NoSuchKey")
        self.answer(200, (OBJECTS / self.key).read_bytes())


class Server(http.server.ThreadingHTTPServer):
    request_queue_size = 512

    def handle_error(self, request, address):
        if not isinstance(sys.exc_info()[1], ConnectionError):  # a client may hang up
            super().handle_error(request, address)


Server(("127.0.0.1", PORT), Request).serve_forever()
