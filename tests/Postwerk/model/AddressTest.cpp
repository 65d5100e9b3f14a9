/*
 * Checks that an account's email addresses and contact groups agree with the store behind them.
 * The fixture supplies the account, and a sender becomes an address when a mail of theirs is put
 * in the inbox. Changes are made either through the managers and their objects or straight on the
 * rows in account.Write(). Where a check needs an id or a row that a manager writes later,
 * account.Settle() has to come first.
 */
#include "tests/Postwerk/model/ModelTest.h"

#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"
#include "Postwerk/email/model/address/EMailContactGroup.h"
#include "Postwerk/email/model/address/EMailContactGroupDataSource.h"
#include "Postwerk/email/model/address/EmailContactGroupManager.h"

namespace Varnu::PluginNS {
namespace {

using Category = CEMailContactGroup;

struct AddressTest : ModelTest {
    IEMailAddressManager& Addresses() const { return *Services().EMailAddressManager(); }
    IEmailContactGroupManager& Categories() const { return *Services().EmailContactGroupManager(); }

    // The address comes into being as the sender of a new inbox mail, so a call also leaves one
    // unread mail behind, which counts in later checks.
    boost::shared_ptr<CEMailAddress> AddSender(const std::string& address) {
        account.AddMail({inbox, "", address});
        return Addresses().GetEMailAddress(address);
    }

    // CreateAddressGroup() is not asked for a result, so the new group is looked up by its title
    // once the write has settled. With two groups of one title this gives the first in the list,
    // and null if there is none.
    boost::shared_ptr<Category> AddCategory(const std::string& title, const std::vector<int>& members) {
        Categories().CreateAddressGroup(title, members);
        account.Settle();
        const auto all = Categories().GetContactGroupList();
        const auto made = std::ranges::find(all, title, &Category::GetGroupTitle);
        return made == all.end() ? nullptr : *made;
    }
};

TEST_F(AddressTest, FollowsTheStore) {
    const auto ann = AddSender("ann@example.org");
    EXPECT_EQ(Addresses().GetEMailAddress("ANN@example.org"), ann);
    EXPECT_EQ(Addresses().GetEMailAddressById(ann->GetRecordId()), ann);
    const int latest = account.AddMail({inbox});
    EXPECT_EQ(ann->GetUnreadCount(), 2);
    EXPECT_EQ(ann->GetLatestEMailId(), latest);

    account.Write([&](Store& store) {
        auto row = store.GetPureEMailAddress(ann->GetRecordId());
        row->m_address = "anna@example.org";
        row.Update();
    });
    // The object handed out before the change must be found under the new address, not a second
    // one made for the same row.
    EXPECT_EQ(Addresses().GetEMailAddress("anna@example.org"), ann);
    EXPECT_FALSE(Addresses().IsExists("ann@example.org"));

    // Emptying the cache empties GetEMailList(), but GetEMailListAfter() and IsExists() must still
    // know the address from its row.
    Addresses().RemoveCache({ann->GetRecordId()});
    EXPECT_THAT(Addresses().GetEMailList(), IsEmpty());
    EXPECT_THAT(Each(Addresses().GetEMailListAfter(0), &CEMailAddress::GetEMail),
                ElementsAre("anna@example.org"));
    EXPECT_TRUE(Addresses().IsExists("anna@example.org"));
}

TEST_F(AddressTest, NewAddressGetsItsRowAndKeepsWhatWasSetMeanwhile) {
    const auto bob = Addresses().GetOrInsert("Bob@Example.org"),
               carl = Addresses().GetOrInsert("carl@example.org");
    // A new address is usable at once and has id 0 until its row is written. A second request in
    // that time, in other letter case, must give the same object and not lead to a second row.
    EXPECT_EQ(bob->GetRecordId(), 0);
    EXPECT_EQ(Addresses().GetOrInsert("CARL@example.org"), carl);
    // Set before the row exists, so the name must survive the insert. The blank, the quotes and
    // the line break around it are dropped.
    bob->SetName(" \"Bob Baker\"\r\n");
    bob->SetMemo("");
    bob->Update();
    account.Settle();
    EXPECT_EQ(Addresses().GetEMailAddressById(carl->GetRecordId()), carl);
    EXPECT_EQ(bob->GetDisplayFullName(), "Bob Baker <bob@example.org>");
    EXPECT_EQ(account.Read().GetPureEMailAddress(bob->GetRecordId())->m_name, "Bob Baker");
    EXPECT_THAT(Addresses().GetNoEmailAddrList(), UnorderedElementsAre(bob, carl));
    EXPECT_THAT(Addresses().GetFromEMailList(), IsEmpty());
}

TEST_F(AddressTest, CompletesByAddressAndNameWithoutTheHidden) {
    const auto hidden = AddSender("miller@hidden.org");
    hidden->SetHidden(true);
    AddSender("zed@example.org")->SetName("Ann Miller");
    AddSender("amiller@example.org");
    AddSender("other@example.org");
    const auto complete = [&](int limit) {
        std::vector<CEMailSmartRenderInfo> rows;
        Addresses().FilterEmailName("MILL", rows, limit);
        return Each(rows, &CEMailSmartRenderInfo::displayName);
    };
    EXPECT_THAT(complete(-1), ElementsAre("amiller", "Ann Miller"));
    EXPECT_EQ(complete(1).size(), 1u);
    EXPECT_EQ(Addresses().GetAddrListByPrefix("", 0).size(), 3u);
    EXPECT_THAT(Addresses().GetHiddenAddrList(), ElementsAre(hidden));
}

TEST_F(AddressTest, AccountGetsItsSixCategoriesOnce) {
    Categories();
    account.Settle();
    ASSERT_NE(Categories().GetVip(), nullptr);
    EXPECT_EQ(Categories().GetVip()->GetGroupIconName(), "");
    EXPECT_EQ(Categories().GetContactGroupByType(Category::Vip), nullptr);
    // VIP is reached by GetVip() alone, not by type, and is not in this list: five here and VIP
    // make the six rows counted below.
    EXPECT_EQ(Categories().GetSystemGroupList().size(), 5u);
    const auto finance = Categories().GetContactGroupByType(Category::Finance);
    EXPECT_EQ(finance->GetWGroupTitle(), LangUtils::GetMText("Category Finance"));
    EXPECT_EQ(finance->GetGroupMenuIconName(), "email_menu_finance");

    // A second manager on the same account must find the six rows and not add six more.
    IEmailContactGroupManager::CreateOne(account.Context());
    account.Settle();
    EXPECT_EQ(account.Read().GetContactGroupList().size(), 6u);
}

TEST_F(AddressTest, CategoriesFollowTheirMembersAndTitles) {
    const auto ann = AddSender("ann@example.org"), bob = AddSender("bob@example.org");
    const auto work = AddCategory("Work", {ann->GetRecordId()});
    ASSERT_NE(work, nullptr);
    EXPECT_THAT(work->GetAddressList(), ElementsAre(ann));
    EXPECT_THAT(Categories().GetNoNameGroup()->GetAddressList(), ElementsAre(bob));

    // The ids are the whole new membership, so ann, who is not among them, falls back to the group
    // of those without a category.
    Categories().ChangeAddressInGroup(work->GetRecordId(), {bob->GetRecordId()});
    Categories().UpdateContactGroupTitle("Office", work->GetRecordId());
    account.Settle();
    EXPECT_THAT(work->GetAddressList(), ElementsAre(bob));
    EXPECT_THAT(Categories().GetNoNameGroup()->GetAddressList(), ElementsAre(ann));
    EXPECT_EQ(work->GetWGroupTitle(), L"Office");

    // Only ann moves: she is matched in any letter case and had no category. Bob stays in the one
    // he has, and x@y, which is no address of this account, adds nobody.
    Categories().ChangeAddressInGroupByType({{"ANN@example.org", "Category Social"},
                                             {"bob@example.org", "Category VIP"},
                                             {"x@y", "Category Social"}});
    account.Settle();
    EXPECT_THAT(Categories().GetContactGroupByType(Category::Social)->GetAddressList(), ElementsAre(ann));
    EXPECT_THAT(work->GetAddressList(), ElementsAre(bob));
}

TEST_F(AddressTest, DeletedCategoryLetsGoOfAllItsMembers) {
    const auto ann = AddSender("ann@example.org"), bob = AddSender("bob@example.org");
    const int work = AddCategory("Work", {ann->GetRecordId(), bob->GetRecordId()})->GetRecordId();
    // A hidden member must be released as well, or bob would keep the id of a group that is gone.
    bob->SetHidden(true);
    account.Settle();
    Categories().DeleteContactGroup(work);
    account.Settle();
    EXPECT_EQ(Categories().GetContactGroupById(work), nullptr);
    EXPECT_EQ(ann->GetGroupId(), 0);
    EXPECT_EQ(bob->GetGroupId(), 0);
}

TEST_F(AddressTest, CategoryListsItsConversationsInPages) {
    account.Write([&](Store& store) {
        // Bob sends the mails 0, 10, 20, 30 and 40, which leaves 45 for ann, each a conversation
        // of its own.
        for (int i = 0; i < 50; ++i)
            account.AddMail(store, {inbox, "", i % 10 ? "ann@example.org" : "bob@example.org"});
    });
    const auto work = AddCategory("Work", {Addresses().GetEMailAddress("ann@example.org")->GetRecordId()});
    const auto source = CreateEMailContactGroupDataSource(account.Context(), work->GetRecordId());
    conversation_places_t places;
    std::optional<conversation_place_t> last;
    // With no last place to go on from, reading gives all 45 places, while the list shows a first
    // page of 30. LoadMore() adds the remaining 15.
    source->ReadOn(last, places);
    EXPECT_EQ(places.size(), 45u);
    EXPECT_EQ(source->GetList().size(), 30u);
    EXPECT_TRUE(source->HasMore());
    source->LoadMore();
    EXPECT_EQ(source->GetList().size(), 45u);
    EXPECT_FALSE(source->HasMore());
}

} // namespace
} // namespace Varnu::PluginNS
