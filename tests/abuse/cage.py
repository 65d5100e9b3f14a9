"""cage.py COMMAND...: runs it as nobody, where nothing but $HOME can be written and no other program opens files."""

import ctypes as c
import os
import pwd
import resource
import shutil
import subprocess
import sys
from pathlib import Path

libc = c.CDLL(None, use_errno=True)
NEW_MOUNTS, MOUNT_SETATTR, HERE, RECURSIVE, READ_ONLY = 0x20000, 442, -100, 0x8000, 1


def check(result):
    if result != 0:
        raise OSError(c.get_errno(), "no cage")


def set_writable(path, writable):
    change = (c.c_uint64 * 4)(*((0, READ_ONLY) if writable else (READ_ONLY, 0)))
    check(libc.syscall(MOUNT_SETATTR, HERE, bytes(path), 0 if writable else RECURSIVE, change, c.c_size_t(32)))


def main():
    home, nobody = Path.home(), pwd.getpwnam("nobody")
    for folder in ("tmp", "bin", "Downloads"):
        (home / folder).mkdir(mode=0o700, exist_ok=True)
    shutil.copy("/bin/true", home / "bin/xdg-open")
    subprocess.run(["chown", "-hR", "nobody", home], check=True)

    check(libc.unshare(NEW_MOUNTS))
    subprocess.run(["mount", "--make-rprivate", "/"], check=True)
    subprocess.run(["mount", "--bind", home, home], check=True)
    program = Path(sys.argv[1]).parent  # it lies in the home, where a file dialog could move it
    subprocess.run(["mount", "--bind", program, program], check=True)
    set_writable(Path("/"), False)
    set_writable(home, True)
    subprocess.run(["mount", "-t", "tmpfs", "shm", "/dev/shm"], check=True)

    os.chdir(home)
    resource.setrlimit(resource.RLIMIT_CORE, (resource.RLIM_INFINITY,) * 2)
    os.setgroups([])
    os.setgid(nobody.pw_gid)
    os.setuid(nobody.pw_uid)
    passed = ("HOME", "DISPLAY", "TEST_TRUST_FILE", "ASAN_OPTIONS", "LSAN_OPTIONS", "UBSAN_OPTIONS", "TSAN_OPTIONS")
    os.execve(sys.argv[1], sys.argv[1:], {
        **{name: os.environ[name] for name in passed if name in os.environ},
        "PATH": f"{home}/bin", "TMPDIR": f"{home}/tmp", "XDG_RUNTIME_DIR": f"{home}/tmp", "LANG": "C.UTF-8",
        "QTWEBENGINE_DISABLE_SANDBOX": "1",
        "GLIBC_TUNABLES": "glibc.malloc.perturb=165:glibc.malloc.tcache_count=0"})  # freed memory is spoiled at once


main()
