"""A site with an icon, an avatar service, and answers that a client must survive. The arguments are the port
and a certificate, whose key lies beside it."""
import gzip
import http.server
import ssl
import sys
import time

PICTURE = b"GIF89a\1\0\1\0\x80\0\0\xff\0\0\0\0\0,\0\0\0\0\1\0\1\0\0\2\2D\1\0;"
PAGES = {
    "/site": b'<html><link rel="shortcut icon" href="img/site.ico"></html>',
    "/site/img/site.ico": PICTURE,
    "/thief": b'<link rel="icon" href="file:///etc/http.ico">',
    "/g?b=qq&nk=12345&s=1": PICTURE,
    "/g?b=qq&nk=page&s=1": b"<html>Please sign in</html>",
    "/g?b=qq&nk=x%26nk%3D12345&s=1": PICTURE + b"encoded",
}
REDIRECTS = {"/moved": "/site/img/site.ico", "/loop": "/loop", "/local": "file:///etc/passwd"}


class Handler(http.server.BaseHTTPRequestHandler):
    def answer(self, status, body=b"", **headers):
        self.send_response(status)
        for name, value in headers.items():
            self.send_header(name.replace("_", "-"), value)
        self.send_header("Content-Length", str(len(body)))
        self.end_headers()
        self.wfile.write(body)

    def do_GET(self):
        if self.path in PAGES:
            self.answer(200, PAGES[self.path])
        elif self.path in REDIRECTS:
            self.answer(302, Location=REDIRECTS[self.path])
        elif self.path == "/bomb":
            self.answer(200, gzip.compress(bytes(20_000_000)), Content_Encoding="gzip")
        elif self.path == "/silent":
            time.sleep(300)
        else:
            self.answer(404)

    def log_message(self, *_):
        pass


server = http.server.ThreadingHTTPServer(("127.0.0.1", int(sys.argv[1])), Handler)
context = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
context.load_cert_chain(sys.argv[2], sys.argv[2] + ".key")
server.socket = context.wrap_socket(server.socket, server_side=True, do_handshake_on_connect=False)
server.serve_forever()
