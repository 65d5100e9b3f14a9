/*
 * Checks what callers get through the component interfaces: JSON values read from DllJsonData, and
 * results that MakeErrorCode turns into an error code with optional data.
 */
#include "platform/mailwire/record/DllJsonData.h"
#include "platform/mailwire/record/Result.h"

#include <gtest/gtest.h>

namespace {

using json11::Json;
using Record = CMiniComPointerT<IDllJsonData>;

TEST(Records, ReadAsWhatTheyHoldAndAsNothingOtherwise) {
    const std::string bytes("a\0b", 3);
    const Record record = new DllJsonData(Json::object{{"uid", 7},
                                                       {"raw", bytes},
                                                       {"none", nullptr},
                                                       {"list", Json::array{"x", "y"}},
                                                       {"header", Json::object{}}});

    EXPECT_TRUE(record->HasItem("header"));
    // An item that is null counts as missing.
    EXPECT_FALSE(record->HasItem("none"));
    EXPECT_EQ(record->GetInt32("uid"), 7);
    // Nothing is converted: the number 7 read as text is empty, not "7".
    EXPECT_STREQ(record->GetString("uid"), "");
    EXPECT_EQ(record->GetInt32("missing"), 0);
    // The length has to be asked for, since the zero byte would end a C string after "a".
    EXPECT_EQ(std::string(record->GetStringData("raw"), record->GetStringLen("raw")), bytes);

    Record missing;
    EXPECT_FALSE(record->GetJsonData("none", missing.Receive()));
    CMiniComPointerT<IDllList> items;
    EXPECT_FALSE(record->GetList(items.Receive()));

    Record list;
    ASSERT_TRUE(record->GetJsonData("list", list.Receive()));
    ASSERT_TRUE(list->GetList(items.Receive()));
    ASSERT_EQ(items->GetCount(), 2);
    Record second;
    ASSERT_TRUE(items->GetItem(1, second.ReceiveVoid()));
    // A null key reads the record's own value, here the text "y" itself.
    EXPECT_STREQ(second->GetString(nullptr), "y");

    CMiniComPointerT<IDllStringA> text;
    ASSERT_TRUE(list->Dump(text.Receive()));
    EXPECT_STREQ(text->GetCString(), R"(["x", "y"])");
}

TEST(Results, TellWhoRefusedAndWhy) {
    const struct {
        Mailwire::Result result;
        int code, response;
        const char* detail;
    } cases[] = {
        {Mailwire::Succeeded(), 0, 0, "null"},
        {Mailwire::Succeeded(5), 0, 0, R"({"info": {"data": 5}})"},
        {Mailwire::Failed(Mailwire::Fault::Lost, "gone"), 4, 0, R"({"msg": "gone"})"},
        {Mailwire::Refused(Mailwire::Refusal::Bad, "what?", "ALERT"), 0, 2,
         R"({"info": {"status": "what?", "textcode": "ALERT"}})"},
        {Mailwire::RefusedBySmtp(550, {"no", "such user"}), 0, 550,
         R"({"info": {"lines": ["no ", "such user"]}})"},
    };
    // The code tells of a failure such as a lost connection, 4 here, and the response of a
    // server's refusal, such as SMTP's 550; at least one of them is 0 in each case. The first of
    // the two SMTP lines gets a blank at its end, so "no" becomes "no ".
    for (const auto& [result, code, response, detail] : cases) {
        const auto error = Mailwire::MakeErrorCode(result);
        EXPECT_EQ(error->GetCode(), code);
        EXPECT_EQ(error->GetResponseCode(), response);
        Record data;
        std::string dumped = "null";
        // A plain success has no data: GetData returns false and "null" stays.
        if (error->GetData(data.Receive())) {
            CMiniComPointerT<IDllStringA> text;
            data->Dump(text.Receive());
            dumped = text->GetCString();
        }
        EXPECT_EQ(dumped, detail);
    }
}

} // namespace
