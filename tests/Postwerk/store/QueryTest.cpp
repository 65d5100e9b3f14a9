// Every query beside a slow walk through the plain rows of a random mailbox.
#include "StoreAlone.h"

#include <boost/algorithm/string.hpp>

#include <numeric>
#include <random>

namespace {

using Mail = CEMailContentBean;
using Group = CEMailGroupBean;
using Link = CEMailFolderLinkBean;
using Part = CEMailAttachmentPartBean;
using Address = CEMailPureAddressBean;
using AddressLink = CEMailAddressLinkBean;
using list_t = std::vector<int>;

constexpr int kSpam = 5; // the folder's id
// Many more mails than conversations and few addresses, so that conversations hold several mails
// and an address has many.
constexpr int kMails = 600, kGroups = 350, kAddresses = 25, kRounds = 150;
// Texts that are hard to quote: both kinds of quotes, names of columns, a backslash with a line
// break, and a byte that is not valid UTF-8. Fill gives them in pairs to conversations, index / 2
// + 1, so the seven cover conversations 1 to 4.
const std::vector<std::string> kReferences{"<{a}@x>", "it's",   "\"quoted\"", "groupid",
                                           "refid",   "a\\b\n", "\xFF"};

// The keys of rows, in their order.
template <class Rows>
auto Keys(const Rows& rows) {
    // The type of the key follows from SessionKey, so the same function serves rows with numbers
    // and rows with text keys. The decltype is not evaluated, which makes an empty list fine.
    std::vector<std::remove_cvref_t<decltype(rows[0]->SessionKey())>> keys;
    for (const auto& row : rows)
        keys.push_back(row->SessionKey());
    return keys;
}

template <class Bean>
auto Keys(const BeanPointerT<Bean>& row) {
    // A row that was not found becomes an empty list, so a missing row can be compared like any
    // other result.
    return Keys(row.IsValid() ? BeanListT<Bean>{row} : BeanListT<Bean>());
}

// For queries whose order is left open. The walks go through rows in the order of their ids, so
// their keys are often sorted already and need this on the query's side alone.
template <class Items>
auto Sorted(const Items& items) {
    std::vector sorted(items.begin(), items.end());
    std::ranges::sort(sorted);
    return sorted;
}

template <class Item>
std::vector<Item> First(std::vector<Item> items, int limit) {
    // A negative limit means no limit, and 0 gives an empty list. The bound on the size keeps
    // resize from padding a short list with empty items.
    if (limit >= 0 && limit < std::ssize(items))
        items.resize(limit);
    return items;
}

// The pointers lead into "rows", so the vector must not grow while they are in use. The order of
// the rows is kept.
template <class Bean>
std::vector<const Bean*> Where(const std::vector<Bean>& rows, const auto& test) {
    std::vector<const Bean*> found;
    for (const Bean& row : rows)
        if (test(row))
            found.push_back(&row);
    return found;
}

template <class Row>
std::vector<Row> Descending(std::vector<Row> rows, const auto& key) {
    // Stable, so rows with equal keys stay in the order of their creation. That matters for the
    // parts of one mail, which share its priority.
    std::ranges::stable_sort(rows, std::greater(), key);
    return rows;
}

// Holds the mailbox twice, in the store and as plain vectors of the same rows. The copies are
// taken from the created beans, so they carry the ids the store gave, which count up from 1 and
// serve as index + 1.
class Queries : public StoreAlone {
protected:
    Queries() {
        // The four common folders come first, so that the spam folder gets id 5 as kSpam says. The
        // rows are then written in one transaction.
        AddFolders(account);
        account.AddFolder("Spam", 5);
        account.Write([this](Store& store) { store.Atomically([&] { Fill(store); }); });
    }

    // Both ends are included.
    int Random(int from, int to) { return std::uniform_int_distribution(from, to)(random); }
    template <class Item>
    Item OneOf(const std::vector<Item>& items) {
        return items[Random(0, std::ssize(items) - 1)];
    }
    // Draws up to six ids from 0 to highest + 1, so the set may be empty and may hold two ids that
    // no row has. Repeated draws collapse in the set.
    id_set_t SomeIds(int highest) {
        id_set_t ids;
        for (int i = Random(0, 6); i > 0; --i)
            ids.insert(Random(0, highest + 1));
        return ids;
    }

    // Runs the checks on the write loop, each time with other arguments.
    void Check(const std::function<void(Store&)>& checks) {
        account.Write([&](Store& store) {
            // Stops at the first round that fails, so the trace shows its arguments without a
            // flood of later failures.
            for (int round = 0; round < kRounds && !HasFailure(); ++round) {
                folder = Random(1, 5);
                // Covers no limit, nothing at all, a few small cuts and 1000, which is more than
                // the mailbox can give.
                limit = OneOf<int>({-1, 0, 1, 2, 5, 30, 1000});
                SCOPED_TRACE(testing::Message()
                             << "round " << round << ", folder " << folder << ", limit " << limit);
                checks(store);
            }
        });
    }

    // The access by [] adds an empty set for a mail without folders, which then counts as lying
    // nowhere.
    bool In(const Mail& mail, int folderId) { return foldersOf[mail.contentid].contains(folderId); }
    int LinksOutsideTrash(const Mail& mail) {
        // A mail has at most one link per folder, so the size of the set is the number of its
        // links. One in the inbox, the trash and the spam folder gives 3 - 1 = 2 here and 1 in
        // LinksOutsideBins.
        return int(foldersOf[mail.contentid].size()) - In(mail, kTrash);
    }
    int LinksOutsideBins(const Mail& mail) { return LinksOutsideTrash(mail) - In(mail, kSpam); }
    // And not somebody else's in the person's name.
    bool IsFromPerson(const Mail& mail) {
        // A mail without a sender's address is the person's own if its id has the prefix, if it
        // lies in the sent folder, or if it is not in the inbox. One without the prefix that lies
        // in the inbox and not in the sent folder is left out.
        return !mail.fromaddressId &&
               (mail.uniqueId.starts_with("qzt_") || In(mail, kSent) || !In(mail, kInbox));
    }
    // Ids start at 1, and at() throws for an id that has no mail.
    const Mail& MailOf(int id) { return mails.at(id - 1); }
    int CategoryOf(const Mail& mail) {
        // A missing sender gives -1, which keeps it apart from category 0.
        return mail.fromaddressId ? addresses[mail.fromaddressId - 1].m_type : -1;
    }

    std::vector<const Mail*> Latest(const auto& test) {
        return Descending(Where(mails, test), &Mail::display_priority);
    }
    // The conversations of the mails that pass, by their own priority, or by that of the latest such mail.
    list_t GroupsWith(const auto& test) {
        // The mails decide which conversations pass, but the order comes from the conversations'
        // own priorities, drawn independently of the mails'.
        const list_t ids = GroupsByMail(test);
        const id_set_t set(ids.begin(), ids.end());
        return Keys(Descending(Where(groups, [&](const Group& group) { return set.contains(group.groupid); }),
                               &Group::display_priority));
    }
    list_t GroupsByMail(const auto& test) {
        list_t ids;
        // Starting with 0 as seen leaves out the mails that belong to no conversation. For the
        // others, the first mail met is the latest one and sets the place of the conversation.
        id_set_t seen{0};
        for (const Mail* mail : Latest(test))
            if (seen.insert(mail->groupid).second)
                ids.push_back(mail->groupid);
        return ids;
    }

    // The fixed seed repeats the same mailbox and the same arguments on each run with the same
    // standard library, so a failing round can be run again.
    std::mt19937 random{13};
    StoreAccount account;
    int folder = 0, limit = 0;

    // Category 1 is the VIPs'.
    std::vector<Group> groups;
    std::vector<Mail> mails;
    std::vector<Link> links;
    std::vector<Part> parts;
    std::vector<Address> addresses;
    std::vector<AddressLink> addressLinks;
    // From the id of a mail to the folders it lies in.
    std::map<int, std::set<int>> foldersOf;

private:
    // Numbers that differ, in no order.
    list_t Shuffled(int count) {
        // The round brackets matter: they ask for "count" zeros, where braces would make a list of
        // one number. As the results all differ, a sort by them has no ties and a single right
        // order.
        list_t numbers(count);
        std::iota(numbers.begin(), numbers.end(), 1);
        std::ranges::shuffle(numbers, random);
        return numbers;
    }

    void Fill(Store& store) {
        // The categories get the ids 1, 2 and 3 in this order, so the VIPs are category 1 and the
        // one of type 0 is category 3.
        for (const int type : {kVipGroupType, 2, 0}) {
            CEMailContactGroupBean category;
            category.groupType = type;
            store.CreateContactGroup(category);
        }
        for (int i = 0; i < kAddresses; ++i) {
            auto address = store.GetOrCreatePureEMailAddress(std::to_string(i) + "@example.org");
            // The first address is the sole member of category 3, and the others fall into 0 to 2.
            // Category 4, which the checks also ask for, thus has none.
            address->m_type = i == 0 ? 3 : Random(0, 2);
            address->hidden = Random(0, 1);
            address->m_createdate = Random(0, 10);
            address->m_latestemailId = Random(0, 2);
            address.Update();
            addresses.push_back(*address.GetBean());
        }
        for (const int priority : Shuffled(kGroups)) {
            Group group;
            // The upper half is the same for all, so the order rests on the lowest bits. The value
            // is about 7.3e18: it fits a signed 64-bit number, but as a double it would be rounded
            // to steps of 1024, and the numbers up to 600 would fall together.
            group.display_priority = (1700000000ULL << 32) + priority;
            groups.push_back(*store.CreateEMailGroup(group).GetBean());
        }
        for (std::size_t i = 0; i < kReferences.size(); ++i)
            store.GetOrCreateEMailRefId(kReferences[i], i / 2 + 1);
        // Three separate orders, so a query that sorts by the wrong one of these columns gives a
        // visibly different list.
        const list_t priorities = Shuffled(kMails), dates = Shuffled(kMails), serverDates = Shuffled(kMails);
        for (int i = 0; i < kMails; ++i) {
            Mail mail;
            // Gives all mixes of the three lowest flags. The checks take bit 1 for read and bit 4
            // for favourites.
            mail.SetFlags(Random(0, 7));
            mail.uniqueId = OneOf<std::string>({"id", "id", "qzt_"}) + std::to_string(i + 1);
            // 0 stands for no conversation, and many checks have to leave such mails out.
            mail.groupid = Random(0, kGroups);
            // About one mail in ten has no sender's address, which makes it a candidate for the
            // person's own.
            mail.fromaddressId = Random(0, 9) ? Random(1, kAddresses) : 0;
            mail.display_priority = (1700000000ULL << 32) + priorities[i];
            mail.m_date = dates[i];
            mail.serverdate = serverDates[i];
            // Some queries count a mail as unread only if this is above 0, so the value 0 has to
            // occur.
            mail.m_createDate = Random(0, 5);
            // The last subject has a percent sign, a wildcard in SQL's LIKE, and braces, which a
            // format string would treat specially. Searches must take both literally.
            mail.m_subject = OneOf<std::string>({"Report", "lunch", "100% {sure}"});
            mail.m_from.assign(3, OneOf<char>({'q', 'Z'}));
            mails.push_back(*store.CreateEMailContent(mail).GetBean());
            AddRowsOf(store, mails.back());
        }
    }

    // Adds the links, addresses and parts of one mail. The mail must already be stored, as the
    // rows refer to its id.
    void AddRowsOf(Store& store, const Mail& mail) {
        const int id = mail.contentid;
        // The draws are independent, so a mail may lie in several folders or in none. Mails
        // without a sender are put into the sent folder far more often, 50 against 3 in a hundred.
        for (const auto& [folderId, percent] : {std::pair(kInbox, 70),
                                                {kTrash, 20},
                                                {kSent, mail.fromaddressId ? 3 : 50},
                                                {kOther, 12},
                                                {kSpam, 9}}) {
            if (Random(1, 100) > percent)
                continue;
            // 0 marks a link without a number of its own. The large values test unsigned handling:
            // 0x7FFFFF00 + 256 is 0x80000000, just past the signed range, and 0u - 1 is
            // 4294967295. Numbers other than 0 differ from mail to mail.
            const unsigned int uid = OneOf<unsigned int>({0, 1u * id, 1u * id, 0x7FFFFF00u + id, 0u - id});
            links.push_back(*store.CreateFolderLinkItem(id, folderId, uid).GetBean());
            foldersOf[id].insert(folderId);
        }
        const auto link = [&](int addressId, int type) {
            AddressLink row;
            row.contentid = id;
            row.addressid = addressId;
            row.linktype = type;
            // Skips a missing sender and recipients that do not exist. Recipients are drawn from 0
            // to 76 for 25 addresses, so most draws are dropped and a mail keeps few of them.
            if (addressId > 0 && addressId <= kAddresses)
                addressLinks.push_back(*store.CreateAddressLink(row).GetBean());
        };
        link(mail.fromaddressId, kSenderLink);
        for (const int recipient : SomeIds(3 * kAddresses))
            link(recipient, kRecipientLink);
        // Gives a text to the mails with odd ids, which the check of GetBatchEMailTextPart counts
        // on.
        if (id % 2)
            store.GetOrCreateEMailTextPart(id);
        // Draws from 0 down to -3 add nothing, so four mails in seven have no parts and the others
        // have one to three.
        for (int i = Random(-3, 3); i > 0; --i) {
            Part part;
            part.contentid = id;
            // The key ends in an apostrophe, as in "7_2'", to show that keys and paths are quoted
            // on their way into a query.
            part.localpath = part.m_key = std::to_string(id) + "_" + std::to_string(i) + "'";
            part.beantype = OneOf<int>({0, 0, 0, 1, 2});
            // Invitations share five meetings, so a meeting is often carried by several mails. The
            // Parts test asks for them with the folder's number, which also runs from 1 to 5.
            part.meetingid = part.beantype == kCalendarPart ? std::to_string(Random(1, 5)) : "";
            part.m_inline = Random(0, 3) == 0;
            // The name "js" has no dot and equals an extension that is searched for, so it must
            // not count as a file of that type.
            part.m_fileName = OneOf<std::string>({"a.docx", "report.PDF", "x.js", "photo.jpg", "js"});
            parts.push_back(*store.CreateAttachmentPart(part).GetBean());
        }
    }
};

list_t IdsOf(const conversation_places_t& places) {
    list_t ids;
    for (const auto& place : places)
        ids.push_back(place.groupId);
    return ids;
}

// A test of the row "r".
#define IS(...) [&](const auto& r) -> bool { return __VA_ARGS__; }

// Writes ids as texts and puts three entries in front that are not numbers. The expected lists are
// built from the numbers alone, so these entries must neither match a row nor change the
// condition.
std::vector<std::string> Texts(const auto& numbers) {
    std::vector<std::string> texts{"groupid", "1) or (1", ""};
    for (const auto number : numbers)
        texts.push_back(std::to_string(number));
    return texts;
}

TEST_F(Queries, Conversations) {
    Check([&](Store& store) {
        const list_t inFolder = GroupsWith(IS(In(r, folder)));
        EXPECT_EQ(Keys(store.QueryGroupListForFolder(folder)), inFolder);
        EXPECT_EQ(Keys(store.QueryGroupListForFolder(folder, limit)), First(inFolder, limit));
        EXPECT_EQ(Keys(store.QueryGroupListForFolder(folder, 0, 5, limit)), First(inFolder, limit));
        conversation_places_t places;
        std::optional<conversation_place_t> end;
        // Reads the folder page by page with changing page sizes. "end" is handed in and out: it
        // starts empty, marks where the next page begins and is empty again after the last page.
        // Joined together, the pages must equal the whole list, without gaps or repeats.
        do
            std::ranges::copy(store.GetPlacesInFolder(folder, end, Random(1, kGroups)),
                              std::back_inserter(places));
        while (end);
        EXPECT_EQ(IdsOf(places), inFolder);
        const id_set_t some = SomeIds(kGroups);
        EXPECT_EQ(IdsOf(store.GetPlaces(some, folder)),
                  GroupsWith(IS(In(r, folder) && some.contains(r.groupid))));
        EXPECT_EQ(Sorted(store.GetGroupIdsOfMails(Texts(some))),
                  Sorted(GroupsByMail(IS(some.contains(r.contentid)))));
        // Place 0 stands for all folders, mails without a folder included.
        const int place = OneOf<int>({0, folder});
        const auto liesThere = IS(place == 0 || In(r, place));
        const id_set_t leaving = SomeIds(40);
        const auto stays = IS(liesThere(r) && !leaving.contains(r.contentid));
        const list_t staying = GroupsByMail(stays);
        // Asks for the conversations that lose all their mails at the place. With mails 3 and 8
        // there, {3} is not enough to name the conversation, but {3, 8} is.
        EXPECT_EQ(Sorted(store.GetGroupsWithin({leaving.begin(), leaving.end()}, place)),
                  Sorted(GroupsByMail(IS(liesThere(r) && leaving.contains(r.contentid) &&
                                         !std::ranges::count(staying, r.groupid)))));
        const Group& last = groups[Random(0, kGroups - 1)];
        // Continues a list after the conversation "last": what follows has a lower id and a
        // priority that is not higher. The test for an id above 0 must come first, as the id is
        // then used as an index.
        EXPECT_EQ(Keys(store.QueryGroupListForFolder(folder, last.display_priority, last.groupid, limit)),
                  First(GroupsWith(IS(In(r, folder) && r.groupid > 0 && r.groupid < last.groupid &&
                                      groups[r.groupid - 1].display_priority <= last.display_priority)),
                        limit));
        // The limit is passed along, but the expected list is not cut: all unread conversations of
        // VIPs come back.
        EXPECT_EQ(Keys(store.QueryGroupListForVIPUnread(folder, limit)),
                  GroupsWith(IS(In(r, folder) && CategoryOf(r) == 1 && !r.m_readed)));
        // Takes the mails that the VIP list leaves over: those without a category, those of VIPs
        // that were read, and those of other categories unless the address is hidden. An unread
        // mail of a VIP does not qualify a conversation.
        EXPECT_EQ(Keys(store.QueryGroupListForCustomized(folder, limit)),
                  First(GroupsWith(
                            IS(In(r, folder) &&
                               (CategoryOf(r) < 1 ||
                                (CategoryOf(r) == 1 ? r.m_readed : !addresses[r.fromaddressId - 1].hidden)))),
                        limit));
        EXPECT_EQ(store.QueryEMailFavList(limit), First(GroupsWith(IS(r.m_flags & 4)), limit));
        EXPECT_EQ(store.GetUnseenGroupList(folder, limit),
                  First(GroupsByMail(IS(In(r, folder) && !(r.m_flags & 1))), limit));
        // The set may hold 0, which then selects the unread mails that have no sender's address.
        const id_set_t senders = SomeIds(4);
        EXPECT_EQ(
            Sorted(store.GetUnreadGroupsFrom(senders, folder)),
            Sorted(GroupsByMail(IS(In(r, folder) && !r.m_readed && senders.contains(r.fromaddressId)))));
        const int category = Random(0, 4);
        EXPECT_EQ(store.GetContactGroupThreadList(category, limit),
                  First(GroupsByMail(IS(CategoryOf(r) == category)), limit));

        const id_set_t ids = SomeIds(kGroups);
        EXPECT_EQ(Keys(store.GetGroupListByIdList(Texts(ids))),
                  Keys(Descending(Where(groups, IS(ids.contains(r.groupid))), &Group::display_priority)));
        EXPECT_EQ(Keys(store.GetGroupListByContentIdList(Texts(ids))),
                  GroupsWith(IS(ids.contains(r.contentid))));
        const int reference = Random(0, kReferences.size() - 1);
        // Index 5 belongs to conversation 5 / 2 + 1 = 3. The unknown reference must add nothing
        // and must not hide the known one.
        EXPECT_EQ(Keys(store.GetEMailGroupByRefIdList({kReferences[reference], "unknown"})),
                  list_t{reference / 2 + 1});
        EXPECT_THAT(Keys(store.GetRefIdList(reference / 2 + 1)), testing::Contains(kReferences[reference]));
    });
}

TEST_F(Queries, Mails) {
    Check([&](Store& store) {
        // The same numbers serve as ids of mails in some checks and of conversations in others.
        const id_set_t ids = SomeIds(kGroups);
        const int id = Random(1, kGroups);
        // Asks for a creation date too, unlike GetFolderUnseenCount below, so the two counts of a
        // folder can differ.
        const auto unread = IS(!(r.m_flags & 1) && r.m_createDate > 0);
        EXPECT_EQ(Keys(store.GetEMailContentList(ids)), Keys(Latest(IS(ids.contains(r.contentid)))));
        const list_t listed(ids.begin(), ids.end());
        EXPECT_EQ(store.HasUnread(listed),
                  !Where(mails, IS(ids.contains(r.contentid) && !(r.m_flags & 1))).empty());
        const int place = OneOf<int>({0, folder});
        // Without the test of r.groupid, a 0 among the ids would bring in all mails that belong to
        // no conversation.
        EXPECT_EQ(store.GetEMailIdsInFolder(listed, place),
                  Keys(Latest(IS(r.groupid && ids.contains(r.groupid) && (place == 0 || In(r, place))))));
        EXPECT_EQ(Keys(store.GetEMailListByGroupIdList(ids)),
                  Keys(Latest(IS(r.groupid && ids.contains(r.groupid)))));
        EXPECT_EQ(Keys(store.GetEMailListByGroupId(id)), Keys(Latest(IS(r.groupid == id))));
        EXPECT_EQ(Sorted(store.GetEMailIdListByGroupId(id)), Keys(Where(mails, IS(r.groupid == id))));
        EXPECT_EQ(Keys(store.GetAllUnreadEMails()), Keys(Latest(unread)));
        EXPECT_EQ(Sorted(store.GetUnreadEMails(folder)), Keys(Where(mails, IS(unread(r) && In(r, folder)))));
        EXPECT_EQ(store.GetUnseenCount(folder), std::ranges::count_if(mails, IS(unread(r) && In(r, folder))));
        EXPECT_EQ(store.GetFolderUnseenCount(folder),
                  std::ranges::count_if(mails, IS(!r.m_readed && In(r, folder))));
        EXPECT_EQ(Sorted(store.GetEMailIdsInFolder(folder)), Keys(Where(mails, IS(In(r, folder)))));
        // Here a negative limit gives nothing, unlike in First, so it is raised to 0. The cut
        // follows the date of the mail, and the result is sorted because the query's order is left
        // open.
        const auto newest = [&](int folderId) {
            return Sorted(First(Keys(Descending(Where(mails, IS(In(r, folderId))), &Mail::m_date)),
                                std::max(limit, 0)));
        };
        EXPECT_EQ(Sorted(store.QueryLatestNInboxList(limit)), newest(kInbox));
        EXPECT_EQ(Sorted(store.QueryLatestNDraftList(limit)), newest(kSent));
        EXPECT_EQ(Keys(store.GetEMailByUniqueId(MailOf(id).uniqueId)), list_t{id});
        EXPECT_EQ(
            Keys(store.QueryEMailBySubject("EPO", limit)),
            First(Keys(Descending(Where(mails, IS(r.m_subject == "Report")), &Mail::contentid)), limit));
    });
}

TEST_F(Queries, FolderLinks) {
    Check([&](Store& store) {
        const id_set_t ids = SomeIds(kMails);
        const int id = Random(1, kMails);
        const std::string uniqueId = MailOf(id).uniqueId;
        EXPECT_EQ(store.GetEMailLinkCountByFolder(folder),
                  std::ranges::count_if(links, IS(r.folderId == folder)));
        EXPECT_EQ(Keys(store.GetEMailLinkList(id)), Keys(Where(links, IS(r.emailRecordId == id))));
        EXPECT_EQ(Sorted(Keys(store.GetEMailLinkListByEmailIdList(ids))),
                  Keys(Where(links, IS(ids.contains(r.emailRecordId)))));
        EXPECT_EQ(Keys(store.GetEMailLinkByFolderAndEMailId(folder, id)),
                  Keys(Where(links, IS(r.emailRecordId == id && r.folderId == folder))));
        // Finds a mail by its unique id in a folder only through a link whose number is not 0.
        // GetLocalSameEMail is the counterpart: it asks for a link with 0, in whatever folder.
        EXPECT_EQ(Keys(store.GetEMailByUniqueIdAndFolder(folder, uniqueId)),
                  Keys(Where(links, IS(r.emailRecordId == id && r.folderId == folder && r.emailUID))));
        EXPECT_EQ(store.GetLocalSameEMail(uniqueId).IsValid(),
                  std::ranges::any_of(links, IS(r.emailRecordId == id && !r.emailUID)));

        // Both bounds are taken from real links, so they often hit a row exactly. The lower one is
        // included and the upper one is not, an upper bound of 0 means none, and links numbered 0
        // stay out even if the range starts at 0.
        const unsigned int from = OneOf(links).GetUID(), end = OneOf(links).GetUID();
        EXPECT_EQ(Sorted(Keys(store.QueryEMailFolderLinkList(folder, from, end))),
                  Keys(Where(links, IS(r.folderId == folder && r.GetUID() && r.GetUID() >= from &&
                                       (!end || r.GetUID() < end)))));
        // Many mails share the number 0, so it identifies none. This leaves the current round; the
        // next one goes on.
        if (from == 0)
            return;
        // Holds one link at most, since a number other than 0 belongs to a single mail.
        const auto found = Where(links, IS(r.folderId == folder && r.GetUID() == from));
        const list_t mail = found.empty() ? list_t() : list_t{found[0]->emailRecordId};
        EXPECT_EQ(Keys(store.QueryEMailLinkItemByFolderAndUID(folder, from)), Keys(found));
        EXPECT_EQ(Keys(store.GetEMailContentByFolderAndUID(folder, from)), mail);
        EXPECT_EQ(Keys(store.GetEMailContentByFolderAndUIDList(folder, Texts(std::vector{from}))), mail);
        std::vector<unsigned int> known{from};
        // The call adds to "known" the numbers that exist in the folder and keeps what was there.
        // No link has the number 100000, so the list grows by one or stays as it is.
        store.GetEMailIdList(folder, {from, 100000}, known);
        EXPECT_EQ(known, std::vector(1 + found.size(), from));
    });
}

TEST_F(Queries, Correspondents) {
    Check([&](Store& store) {
        const id_set_t ids = SomeIds(kAddresses);
        // The mails exchanged with the given people: those they sent, and those they received from
        // the person. A mail that a third party sent to them does not count.
        id_set_t exchanged;
        for (const AddressLink& link : addressLinks)
            if (ids.contains(link.addressid) &&
                (link.linktype == kSenderLink || IsFromPerson(MailOf(link.contentid))))
                exchanged.insert(link.contentid);
        // The cut is made by priority before sorting, so the check is about which mails are
        // chosen, not about their order. Mails that lie in the trash or the spam folder alone are
        // left out.
        const auto latest = [&](const auto& test, int count) {
            return Sorted(First(
                Keys(Latest(IS(exchanged.contains(r.contentid) && LinksOutsideBins(r) && test(r)))), count));
        };
        // Ids start at 1, so this test lets all mails pass.
        EXPECT_EQ(Sorted(store.QueryEMailConversation(ids, limit)), latest(IS(r.contentid), limit));
        EXPECT_EQ(Sorted(store.QueryEMailConversationFromAndToStar(ids, limit)),
                  latest(IS(r.m_starred), limit));
        EXPECT_EQ(Sorted(store.QueryEMailConversationFromAndToUnread(ids, limit)),
                  latest(IS(!r.m_readed), limit));
        EXPECT_EQ(Sorted(store.QueryEMailConversationFromAllUnread(ids)), latest(IS(!r.m_readed), -1));

        const int address = Random(0, kAddresses + 1);
        // This list still includes mails that lie in the spam folder, while the next one leaves
        // them out.
        const auto from = Where(mails, IS(r.fromaddressId == address && LinksOutsideTrash(r)));
        const auto outsideBins = Where(mails, IS(r.fromaddressId == address && LinksOutsideBins(r)));
        int unread = 0;
        for (const Mail* mail : outsideBins)
            unread += mail->m_readed ? 0 : LinksOutsideBins(*mail);
        EXPECT_EQ(Sorted(store.GetFromEmailsByAddress(address)), Keys(from));
        EXPECT_EQ(store.GetUnseenCountForFrom(address), unread);
        EXPECT_EQ(Keys(store.GetLatestEmailForAddress(address)),
                  First(Keys(Descending(outsideBins, &Mail::serverdate)), 1));
    });
}

TEST_F(Queries, Addresses) {
    Check([&](Store& store) {
        const id_set_t ids = SomeIds(kAddresses);
        const AddressLink link = OneOf(addressLinks);
        const int number = Random(0, 4);
        EXPECT_EQ(Sorted(Keys(store.GetPureEMailAddressList(ids))),
                  Keys(Where(addresses, IS(ids.contains(r.addressid)))));
        // The given number itself is included, despite the "After" in the name.
        EXPECT_EQ(Sorted(store.GetAddressIdListAfter(number)),
                  Keys(Where(addresses, IS(r.m_createdate >= number))));
        EXPECT_EQ(Sorted(Keys(store.QueryAddressListForContactGroup(number, 0))),
                  Keys(Where(addresses, IS(r.m_type == number))));
        EXPECT_EQ(Keys(store.FindAddressLink(link)), list_t{link.recordid});
        EXPECT_EQ(Sorted(Keys(store.GetAddressLinkList(ids, link.contentid))),
                  Keys(Where(addressLinks, IS(r.contentid == link.contentid && ids.contains(r.addressid)))));
        EXPECT_EQ(Keys(store.GetAddressLinkForType(link.contentid, number % 2)),
                  Keys(Where(addressLinks, IS(r.contentid == link.contentid && r.linktype == number % 2))));
    });
    // The addresses that the person wrote to: recipients of mails without a sender's address that
    // lie in the sent folder.
    id_set_t writtenTo;
    for (const auto* link :
         Where(addressLinks, IS(r.linktype == kRecipientLink && !MailOf(r.contentid).fromaddressId &&
                                In(MailOf(r.contentid), kSent))))
        writtenTo.insert(link->addressid);
    // Without this, an empty set would make the next check pass without testing anything.
    EXPECT_FALSE(writtenTo.empty());
    EXPECT_EQ(Sorted(account.Read().GetInteractedAddressId()),
              Keys(Where(addresses, IS(r.m_latestemailId && writtenTo.contains(r.addressid)))));
    EXPECT_EQ(Keys(account.Read().QueryEmailAddressAll()), Keys(Where(addresses, IS(r.addressid))));
    EXPECT_EQ(Keys(account.Read().GetContactGroupList()), (list_t{1, 2, 3}));
    // The argument is the type, not the id: the category of type 0 was created third.
    EXPECT_EQ(Keys(account.Read().GetContactGroup(0)), list_t{3});
}

TEST_F(Queries, TheReport) {
    Check([&](Store& store) {
        // Both ends of the range are included, so start - 1 gives an empty one. From a start of 0
        // it wraps to the highest number and gives all mails.
        const unsigned int start = Random(0, kMails),
                           end = OneOf<unsigned int>({start - 1, start, start + 50, ~0u});
        std::map<std::string, std::array<int, 3>> expected, reported; // to me, from me, both
        for (const AddressLink& link : addressLinks) {
            const Mail& mail = MailOf(link.contentid);
            if (mail.serverdate < start || mail.serverdate > end ||
                (link.linktype == kRecipientLink && !IsFromPerson(mail)) || In(mail, kSpam))
                continue;
            for (const int column : {link.linktype, 2})
                expected[addresses[link.addressid - 1].m_address][column] += !In(mail, kTrash);
        }
        const auto report = store.GetContactReportList(start, end);
        for (const auto& row : report)
            reported[row.address] = {row.toMeCount, row.fromMeCount, row.totalCount};
        EXPECT_EQ(reported, expected);
        // Only the totals must fall. The order of rows with equal totals is left open.
        EXPECT_TRUE(std::ranges::is_sorted(report, std::greater(), &contact_report_single::totalCount));
    });
}

TEST_F(Queries, Parts) {
    Check([&](Store& store) {
        const id_set_t ids = SomeIds(kMails);
        const Part part = OneOf(parts);
        const int id = part.contentid;
        EXPECT_EQ(Keys(store.QueryEMailPartList(id)), Keys(Where(parts, IS(r.contentid == id))));
        EXPECT_EQ(Sorted(store.QueryEMailPartListByEmailIdList(ids)),
                  Sorted(Keys(Where(parts, IS(ids.contains(r.contentid))))));
        EXPECT_EQ(store.GetNotInlineAttachmentCount(id),
                  std::ranges::count_if(parts, IS(r.contentid == id && !r.m_inline)));
        EXPECT_EQ(Keys(store.GetAttachmentPartListByLocalPath(part.localpath)), std::vector{part.m_key});
        // The part must be found although its apostrophe was changed to a double quote: "7_2 with
        // a double quote at the end finds the key that ends in an apostrophe. The name of the
        // column must match nothing.
        EXPECT_EQ(Keys(store.QueryEMailPartListByKeyList(
                      {boost::replace_all_copy(part.m_key, "'", "\""), "m_key"})),
                  std::vector{part.m_key});
        // Ids up to 601 can be drawn. That one is odd but has no mail, hence the second condition.
        EXPECT_EQ(std::ssize(store.GetBatchEMailTextPart(ids)),
                  std::ranges::count_if(ids, IS(r % 2 && r <= kMails)));
        // A set, because a mail with two invitations to one meeting is expected once.
        std::set<int> carriers;
        for (const Part* invitation : Where(parts, IS(r.meetingid == std::to_string(folder))))
            carriers.insert(invitation->contentid);
        EXPECT_EQ(Sorted(Keys(store.QueryEmailsByMeetingId(std::to_string(folder)))), Sorted(carriers));

        const auto text = OneOf<std::string>({"", "", "rePort", "{sure}", "zz", "%", "photo"});
        // Extensions come with and without the dot and in either case, and an empty list sets no
        // condition.
        const auto extensions = OneOf<std::vector<std::string>>({{}, {"docx", "js"}, {".pdf"}, {"JPG"}});
        const auto matches = [&](const Part& shown) {
            const Mail& mail = MailOf(shown.contentid);
            // The line breaks keep a text from matching across the end of one field and the start
            // of the next, as none of the searched texts contains one.
            const std::string all = mail.m_subject + "\n" + shown.m_fileName + "\n" +
                                    std::string(mail.m_from.begin(), mail.m_from.end());
            // The name must end in an extension without being equal to it: "x.js" passes for "js",
            // the file named "js" does not. One fitting extension is enough, and "zz" finds the
            // sender "ZZZ".
            return boost::icontains(all, text) &&
                   (extensions.empty() ||
                    std::ranges::any_of(extensions,
                                        IS(shown.m_fileName != r && boost::iends_with(shown.m_fileName, r))));
        };
        EXPECT_EQ(Keys(store.QueryPartListForShow(limit, {text, extensions})),
                  First(Keys(Descending(
                            Where(parts, IS(r.beantype == 0 && !r.m_inline && matches(r) &&
                                            !In(MailOf(r.contentid), kSpam))),
                            [&](const Part* shown) { return MailOf(shown->contentid).display_priority; })),
                        limit));
    });
}

// The capital letters of these names lie outside ASCII, where SQLite's own LIKE does not match
// upper and lower case, so the search needs a comparison that knows them.
TEST_F(StoreAlone, FilesAreFoundInWhateverLettersTheirNamesAreWritten) {
    StoreAccount account;
    AddFolders(account);
    const int mailId = account.AddMail({.folderId = kInbox});
    account.Write([&](Store& store) {
        for (const std::string name : {"\u00dcbersicht.pdf", "\u041e\u0442\u0447\u0451\u0442.pdf"}) {
            auto part = store.GetOrCreateAttachmentPart(name, kAttachmentPart, mailId);
            part->m_fileName = name;
            part.Update();
        }
    });
    for (const std::string text : {"\u00fcbersicht", "\u043e\u0442\u0447\u0451\u0442"})
        EXPECT_EQ(account.Read().QueryPartListForShow(9, {text, {}}).size(), 1u) << text;
}

TEST_F(StoreAlone, OnlyReadyDraftsAreListedAndCounted) {
    StoreAccount account;
    account.Write([](Store& store) {
        // The unready draft has the failed state 2 and the latest date, so it would show in the
        // list and in both counts if readiness were not checked. Attachments get the ids 1 to 3 in
        // this order.
        for (const auto& [guid, ready, state, date] :
             {std::tuple("failed", 1, 2, 10), {"sending", 1, 1, 20}, {"unready", 0, 2, 30}}) {
            CEMailDraftBean draft;
            std::tie(draft.m_guid, draft.bReady, draft.m_state, draft.m_createdate) =
                std::tie(guid, ready, state, date);
            store.CreateEmailDraft(draft);
            DraftAttachmentBean attachment;
            attachment.guid = guid;
            store.CreateDraftAttachment(attachment);
        }
    });
    // The list starts with a draft in it to show that the query appends. The two ready ones follow
    // with the later date first, 20 before 10.
    BeanListT<CEMailDraftBean> drafts{account.Read().GetEmailDraft("unready")};
    account.Read().QueryDraftList(drafts);
    EXPECT_THAT(Keys(drafts), testing::ElementsAre("unready", "sending", "failed"));
    EXPECT_EQ(account.Read().GetDraftCount(), 2);
    EXPECT_EQ(account.Read().GetSendErrorCount(), 1);
    EXPECT_EQ(Keys(account.Read().GetAttachmentList("sending")), list_t{2});
}

} // namespace
