#include "CloudFile/sync/BceAuthentication.h"
#include "tests/mailwire/servers/Command.h"

#include <gtest/gtest.h>

namespace {

std::string HmacByOpenssl(const std::string& key, const std::string& text) {
    return RunCommand({"openssl", "dgst", "-sha256", "-r", "-hmac", key}, text).substr(0, 64);
}

TEST(SigningTest, OpensslComesToTheSameSignature) {
    const struct {
        httpMessage message;
        std::string canonical, names;
    } cases[] = {
        {{"GET", "", "prefix=123/", {{"host", "objhost"}}}, "GET\n/\nprefix=123%2F\nhost:objhost", "host"},
        {{"PUT", "u/für a%20b", "uploadId=x=y&partNumber=2&flag", {{"X-B", "a b"}, {"Host", "ObjHost:81"}}},
         "PUT\n/u/f%C3%BCr%20a%20b\nflag&partNumber=2&uploadId=x\nhost:ObjHost%3A81\nx-b:a%20b",
         "host;x-b"},
        {{"POST", "/a", "uploads=", {{"host", "h"}, {"x-bce-date", "d"}, {"accept", "all"}}, true},
         "POST\n/a\nuploads=\ncontent-length:\ncontent-md5:\ncontent-type:\nhost:h\nx-bce-date:d",
         ""},
    };
    const std::string prefix = "bce-auth-v1/access/2016-03-05T09:07:02Z/1800";
    for (const auto& [message, canonical, names] : cases)
        EXPECT_EQ(
            BceAuthentication::getSignature(message, "access", "secret", "2016-03-05T09:07:02Z", "1800"),
            prefix + "/" + names + "/" + HmacByOpenssl(HmacByOpenssl("secret", prefix), canonical));
}

} // namespace
