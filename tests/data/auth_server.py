"""An OAuth provider for the tests: auth_server.py PORT KEY. Its access tokens are signed with KEY.

The person agrees at once. /control?NAME=VALUE changes a value of STATE, and answers with all of them."""
import base64
import hashlib
import hmac
import http.server
import json
import secrets
import sys
import time
from urllib.parse import parse_qsl, urlencode, urlsplit

STATE = {"person": "", "lifetime": "3600", "agrees": "yes", "generation": "1", "pages": 0, "refreshes": 0}
codes = {}
refresh_tokens = {}


def encode(data):
    return base64.urlsafe_b64encode(data).rstrip(b"=").decode()


def sign(claims):
    text = ".".join(encode(json.dumps(part).encode()) for part in ({"alg": "HS256", "typ": "JWT"}, claims))
    return text + "." + encode(hmac.digest(sys.argv[2].encode(), text.encode(), "sha256"))


def access_for(person):
    now, lifetime = int(time.time()), int(STATE["lifetime"])
    claims = {"sub": person.lower(), "iat": now, "exp": now + lifetime, "jti": secrets.token_hex(8)}
    return {"access_token": sign(claims), "expires_in": lifetime}


def grant(form):
    if (form.get("client_id"), form.get("client_secret")) != ("client", "client secret"):
        return {"error": "invalid_client"}
    if form["grant_type"] == "refresh_token":
        STATE["refreshes"] += 1
        person, generation = refresh_tokens.get(form["refresh_token"], ("", ""))
        return access_for(person) if generation == STATE["generation"] else {"error": "invalid_grant"}
    asked = codes.pop(form["code"], {})
    challenge = encode(hashlib.sha256(form.get("code_verifier", "").encode()).digest())
    if (asked.get("code_challenge_method"), asked.get("code_challenge"), asked.get("redirect_uri")) != (
            "S256", challenge, form["redirect_uri"]):
        return {"error": "invalid_grant"}
    person, refresh = STATE["person"], "refresh/" + secrets.token_hex(8)
    refresh_tokens[refresh] = (person, STATE["generation"])
    return access_for(person) | {"refresh_token": refresh, "id_token": sign({"email": person, "sub": "4711"})}


class Handler(http.server.BaseHTTPRequestHandler):
    def answer(self, status, content=None, **headers):
        self.send_response(status)
        for name, value in headers.items():
            self.send_header(name, value)
        self.end_headers()
        self.wfile.write(json.dumps(content).encode())

    def do_GET(self):
        url = urlsplit(self.path)
        query = dict(parse_qsl(url.query))
        if url.path == "/control":
            STATE.update(query)
            return self.answer(200, STATE)
        STATE["pages"] += 1
        code = "4/" + secrets.token_hex(8)
        codes[code] = query
        outcome = {"code": code} if STATE["agrees"] == "yes" else {"error": "access_denied"}
        self.answer(302, Location=query["redirect_uri"] + "/?" + urlencode(outcome | {"state": query["state"]}))

    def do_POST(self):
        result = grant(dict(parse_qsl(self.rfile.read(int(self.headers["Content-Length"])).decode())))
        self.answer(400 if "error" in result else 200, result)

    def log_message(self, *_):
        pass


http.server.ThreadingHTTPServer(("127.0.0.1", int(sys.argv[1])), Handler).serve_forever()
