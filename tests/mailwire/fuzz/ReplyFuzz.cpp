/*
 * Plays a server whose every word is the fuzz input. The input goes into one end of a socket pair,
 * a Session signs in on the other, and Talk then runs the operations on it one after another. A
 * Failure is an expected result; what counts is a crash, or text that is not valid UTF-8.
 */
#include "platform/mailwire/account/FolderNames.h"
#include "platform/mailwire/imap/Fetch.h"
#include "platform/mailwire/imap/FolderList.h"
#include "platform/mailwire/imap/Folders.h"
#include "platform/mailwire/imap/Idle.h"
#include "platform/mailwire/imap/Mails.h"
#include "platform/mailwire/imap/Session.h"
#include "tests/mailwire/fuzz/ValidText.h"

#include <sys/socket.h>
#include <unistd.h>

using namespace Mailwire;

namespace {

void ReadAll(const Fetched& fetched) {
    for (const auto& [uid, mail] : fetched.mails) {
        RequireValidText(mail.ToRecord());
        RequireValidText(mail.WholeToRecord());
    }
}

void Talk(Session& session) {
    FolderNames names;
    Uids unmarked;
    // They share one session, so each reads on where the one before stopped in the input.
    const std::function<void()> operations[] = {
        [&] { RequireValidText(names.List(session)); },
        [&] { ReadFolderList(session, "INBOX"); },
        [&] { ReadStatus(session, "INBOX"); },
        [&] { ReadAll(FetchChanges(session, "INBOX", 1, {2})); },
        [&] {
            ReadAll(FetchHeaders(session, "INBOX", {1, 2, 3}));
        },
        [&] {
            ReadAll(FetchParts(session, "INBOX", {{1, "1"}, {2, "1.2"}}));
        },
        [&] { Idle(session, 3, std::chrono::milliseconds(0), [] {}); },
        [&] { MoveMails(session, {1}, names.GetRawName(session, "Sent"), unmarked); },
        [&] { AppendMail(session, "INBOX", "A: b\r\n\r\nc"); },
        [&] { CanBeOpened(session, "Sent"); },
    };
    for (const auto& operation : operations) {
        try {
            operation();
        } catch (const Failure& failure) {
            RequireValidText(failure.GetResult().detail);
            // After a mere refusal the next operation goes on, but a broken session has nothing
            // more to read.
            if (session.IsBroken())
                return;
        }
    }
}

} // namespace

// The input is all that a server says, from its greeting on.
extern "C" int LLVMFuzzerTestOneInput(const char* data, std::size_t size) {
    static const Wake wake;
    int ends[2];
    if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_NONBLOCK, 0, ends) != 0)
        std::abort();
    // The socket does not block, so an input larger than its buffer is cut short instead of
    // hanging the run.
    send(ends[1], data, size, 0);
    // After the input the session meets the end of the connection and does not wait for more. It
    // can still send, as only this direction is closed.
    shutdown(ends[1], SHUT_WR);
    try {
        // Sizes such as 7, 15 and 23 take the password that is not ASCII. The choice hangs on the
        // input alone, so a run can be repeated.
        Session session({"", 0, false, false, "ann", size % 8 == 7 ? "Schlüssel" : "secret"},
                        std::make_unique<Stream>(ends[0], wake));
        Talk(session);
    } catch (const Failure&) {
    }
    close(ends[1]);
    return 0;
}
