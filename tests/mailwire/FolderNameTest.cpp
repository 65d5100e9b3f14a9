/*
 * Checks that folder names turn into the form that IMAP sends them in, and back again.
 */
#include "platform/mailwire/imap/FolderName.h"
#include "platform/mailwire/imap/Folders.h"
#include "platform/mailwire/imap/Session.h"
#include "tests/mailwire/servers/Dovecot.h"

#include <gtest/gtest.h>

using namespace Mailwire;

namespace {

TEST(FolderName, TravelsAsModifiedUtf7) {
    // "ü" is U+00FC, the bytes 00 FC, which become APw between "&" and "-"; a plain "&" is written
    // "&-".
    const struct {
        const char* name;
        const char* rawName;
    } cases[] = {
        {"INBOX/Work", "INBOX/Work"},
        {"Entwürfe", "Entw&APw-rfe"},
        {"日本語 & Co", "&ZeVnLIqe- &- Co"},
        {"😀", "&2D3eAA-"},
        {"a\r\nb", "a&AA0ACg-b"},
    };
    for (const auto& [name, rawName] : cases) {
        EXPECT_EQ(EncodeFolderName(name), rawName);
        EXPECT_EQ(DecodeFolderName(rawName), name);
    }
    EXPECT_EQ(DecodeFolderName("R&D"), "R&D"); // a server that doesn't encode
}

} // namespace
