/*
 * Holds the account's addresses as shared objects, found by lower-case text, record id or the look
 * of the display name, and judges whether a stranger's name could pass for that of somebody the
 * account has written to. Stored rows come in through __Adopt; GetOrInsert puts an object in place
 * before its row exists. The judging rests on tables of friends' names that GetWritings builds on
 * demand. New mail or a changed name clears m_hasWritings, so code that reads those tables must
 * have called GetWritings first.
 */
#include "Postwerk/email/model/address/EMailAddressManager.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/format/NameText.h"
#include "DllUIWrapper/helper/format/WideText.h"
#include "DllUIWrapper/helper/format/WithoutAccents.h"
#include "Postwerk/email/model/ModelServices.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/store/EMailAddressMetaInfo.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"
#include "Postwerk/email/store/EMailSyncToDbLoopAction.h"
#include "Postwerk/email/store/bean/EMailContentBean.h"
#include "Postwerk/helper/ShortName.h"

#include <boost/algorithm/string.hpp>
#include <boost/make_shared.hpp>
#include <unicode/uchar.h>

#include <algorithm>

namespace Varnu::PluginNS {

using namespace EMailNS;
using address_t = IEMailAddressManager::address_t;

namespace {

using words_t = std::vector<std::string>;

// East Asian names are written without blanks, and a title may follow at once.
bool IsEastAsian(const std::string& word) {
    // UTF-8 text from U+3000 on starts with 0xE3 or higher. Where char is signed, the byte would
    // be negative without the cast and never pass.
    return static_cast<unsigned char>(word[0]) >= 0xE3;
}

// "AnnLee" is read like "Ann Lee". East Asian words are looked for in each other anyway. Of a Hebrew or
// Arabic word some letters are Latin now, and beside those its others wouldn't count.
std::string Together(const words_t& words) {
    // The leading blank sorts this key before the "\xE3" range that IsNearNameOfFriend walks, so
    // the walk doesn't compare it with parts of names.
    if (words.size() > 1 && IsEastAsian(words.front()))
        return " " + boost::join(words, " ");
    const std::string joined = boost::join(words, "");
    return IsAscii(joined) ? LookOfName(joined) : joined;
}

// Of "Ann, Tom", "Ann & Tom" and "Ann and Tom" both.
std::vector<std::wstring> NamesIn(std::string list) {
    constexpr auto kInName = U_GC_L_MASK | U_GC_M_MASK | U_GC_N_MASK | U_GC_PD_MASK | U_GC_ZS_MASK;
    list = SmallName(list);
    // The blanks around the Latin words keep a name like "Andy" in one piece. The comma is one of
    // the characters at which the split below cuts.
    for (const char* joining : {" and ", " und ", " et ", " y ", "\u548c"})
        boost::replace_all(list, joining, ",");
    std::vector<std::wstring> names;
    boost::split(names, Wide(list),
                 [](wchar_t c) { return !(U_MASK(u_charType(c)) & kInName) && c != L'.' && c != L'\''; });
    return names;
}

// By address. There are none for those that were only typed.
std::unordered_map<std::string, std::string> NamesOfRecipients(const CEMailContentBean& mail) {
    std::unordered_map<std::string, std::string> names;
    // emplace keeps the first name of an address, so one in To goes before one in Cc, Bcc or the
    // reply address.
    for (const auto* column : {&mail.m_to, &mail.m_cc, &mail.m_bcc, &mail.m_replyTo}) {
        const EMailAddressMetaInfoList list(*column);
        for (const auto& person : list.GetList())
            if (!person->GetTitle().empty() && person->GetTitle() != person->GetEMail())
                names.emplace(person->GetEMail(), person->GetTitle());
    }
    return names;
}

// As a list does with a name that is too long for it.
bool IsCutOff(const std::string& name) {
    return name.ends_with("..") || name.ends_with("\u2025") || name.ends_with("\u2026");
}

// Whether somebody of that name could have chosen the user name: "alee" and "ann.m.lee70" are Ann Lee, but
// "planning" isn't, and "ann" is anybody's.
bool IsMadeOf(std::string user, const std::string& name) {
    constexpr std::size_t kLeastLetters = 3;
    const auto wordsOf = [](const std::string& text) {
        std::string plain = WithoutAccents(SmallName(text));
        // Done to the user name and the display name alike, so "joel" becomes "jol" in both and
        // still fits.
        for (const char* letter : {"ae", "oe", "ue"}) // "Jörg" often is "joerg"
            boost::replace_all(plain, letter, std::string(1, *letter));
        return WordsOf(plain);
    };
    words_t names = wordsOf(BareName(name));
    // Longest first, or "ann" would be cut out of "hannes" before the name Hannes is tried, and
    // leave "h es".
    std::ranges::sort(names, std::greater(), &std::string::size);
    std::ranges::replace_if(user, boost::is_digit(std::locale::classic()), ' ');
    bool hasName = false;
    std::set<std::string> found;
    // For Ann Lee, "alee" loses "lee" and leaves "a", which begins "ann": two names found.
    // "planning" loses "ann" and leaves "pl", which begins neither, so it fails. "ann" finds only
    // one name of two.
    for (std::string part : wordsOf(user)) {
        for (const std::string& one : names)
            if (one.size() >= kLeastLetters && part.find(one) != part.npos) {
                hasName = true;
                found.insert(one);
                boost::replace_all(part, one, " ");
            }
        for (const std::string& rest : WordsOf(part)) {
            // What remains may be an initial. If it begins no name, it passes only as a part of
            // one letter, like the "m" of "ann.m.lee". From "xlee" the "x" stays beside a blank,
            // so part has two characters and the answer is no.
            const auto begun =
                std::ranges::find_if(names, [&](const auto& one) { return one.starts_with(rest); });
            if (begun != names.end())
                found.insert(*begun);
            else if (part.size() > 1) // or it's a further name's
                return false;
        }
    }
    // Two words of the name must turn up, or the only one if it has a single word. The full name
    // is counted, not what BareName leaves.
    return hasName && found.size() >= std::min<std::size_t>(2, wordsOf(name).size());
}

bool ContainsName(const std::string& word, const std::string& name) {
    // In bytes: two letters of three bytes each, as UTF-8 has them from U+3000 to U+FFFF. A single
    // letter would be found in too many names.
    constexpr std::size_t kTwoLetters = 6;
    return name.size() >= kTwoLetters && word.find(name) != word.npos;
}

} // namespace

boost::shared_ptr<IEMailAddressManager>
IEMailAddressManager::CreateOne(const boost::shared_ptr<CEMailContext>& context) {
    const auto index = boost::make_shared<IEMailAddressManager>(context);
    index->Reload();
    return index;
}

// The first row of an address stands for it. An object that was waiting for its row gets it here.
address_t IEMailAddressManager::__Adopt(const BeanPointerT<CEMailPureAddressBean>& row) {
    if (const address_t known = GetEMailAddressById(row->addressid))
        return known;
    // operator[] leaves a null entry for a new address, which is filled below. A second row of a
    // known address gets no entry in m_byId, so its id isn't found there.
    address_t& address = m_byAddress[row->m_address];
    if (address && address->GetRecordId() != 0)
        return address;
    // The same object is kept, so whoever got it from GetOrInsert sees the record id appear. Its
    // name is indexed only after the row that gives the name is in.
    if (address)
        address->Reload(row.GetBean());
    else
        address = CEMailAddress::CreateNew(row.GetBean());
    __IndexName(address);
    return m_byId[row->addressid] = address;
}

void IEMailAddressManager::__IndexName(const address_t& address) {
    m_byName[LookOfName(address->GetDisplayName())].insert(address);
    m_hasWritings = false;
}

bool IEMailAddressManager::HasWrittenToNamesake(const std::string& name, const std::string& address) {
    GetWritings();
    const address_t own = GetEMailAddress(address);
    const auto [first, end] = m_writtenTo.equal_range(LookOfName(name));
    return std::any_of(first, end, [&](const auto& one) { return GetEMailAddressById(one.second) != own; });
}

const std::unordered_map<int, EMailNS::writing_t>& IEMailAddressManager::GetWritings() {
    constexpr int kMostMails = 2'000; // the person waits for the answer
    // Set before the work, because the loop below comes back here: __GetNamesOfFriend asks
    // FindWrittenName, which calls GetWriting and so GetWritings. Without the flag that would
    // never end. The inner call uses m_writings and m_recipients, so both are filled before the
    // loop.
    if (std::exchange(m_hasWritings, true))
        return m_writings;
    m_writings = CModelServices(*this).Database()->GetWritings(kMostMails);
    __ReadRecipients();
    m_friendsByWord.clear();
    m_shortNamesOfFriends.clear();
    m_writtenTo.clear();
    for (const auto& [id, writing] : m_writings) {
        std::set<std::pair<std::string, friend_t>> known; // each once
        for (const std::string& name : __GetNamesOfFriend(id)) {
            m_writtenTo.emplace(LookOfName(name), id);
            m_shortNamesOfFriends.insert(LookOfName(ShortName(name)));
            words_t words = NameWords(name);
            const bool isWhole = words.size() == 1 && IsEastAsian(words.front());
            const std::string together = Together(words);
            // A friend "Ann Lee" is filed under "ann" as the first word and under "lee"; below
            // come "annlee" and "leeann", both marked as whole. A friend "Ann" has just "ann",
            // marked as only and first, but not as whole.
            for (const std::string& word : words)
                known.emplace(word, friend_t{id, isWhole, word == together, word == words.front()});
            if (words.size() < 2)
                continue;
            known.emplace(together, friend_t{id, true, false, false});
            std::ranges::reverse(words);
            known.emplace(Together(words), friend_t{id, true, false, false});
        }
        m_friendsByWord.insert(known.begin(), known.end());
    }
    return m_writings;
}

void IEMailAddressManager::__ReadRecipients() {
    id_set_t unread;
    // Recipients are kept through each rebuild, so a mail read once isn't read again. A begunId of
    // 0 stands for no mail.
    for (const auto& [id, writing] : m_writings)
        if (writing.begunId != 0 && !m_recipients.contains(writing.begunId))
            unread.insert(writing.begunId);
    if (!unread.empty())
        for (const auto& mail : CModelServices(*this).Database()->GetEMailContentList(unread))
            m_recipients.emplace(mail->contentid, NamesOfRecipients(*mail.GetBean()));
}

const std::string* IEMailAddressManager::FindWrittenName(const std::string& address) {
    // GetWriting may read further mails into m_recipients, and does so before the search. Nothing
    // is removed from that map, so the pointer handed out holds as long as this manager lives.
    const auto mail = m_recipients.find(GetWriting(address).begunId);
    if (mail == m_recipients.end())
        return nullptr;
    const auto found = mail->second.find(AsciiText::Lower(address));
    return found == mail->second.end() ? nullptr : &found->second;
}

std::set<std::string> IEMailAddressManager::__GetNamesOfFriend(int id) {
    const address_t known = GetEMailAddressById(id);
    if (!known)
        return {};
    std::set<std::string> names{known->GetDisplayName()};
    if (const std::string* const written = FindWrittenName(known->GetEMail()))
        names.insert(WithoutMember(*written));
    return names;
}

// Colleagues who share but one of several names are told apart by the rest.
bool IEMailAddressManager::IsNearNameOfFriend(const std::string& name, const std::string& address) {
    GetWritings();
    const address_t known = GetEMailAddress(address);
    const auto own = NameWords(name);
    const std::string together = Together(own);
    auto all = WordsOf(LookOfName(name));
    // Together(all) is worked out before the insertion, so it joins only the words of the name
    // itself.
    all.insert(all.end(), {together, Together(all)});
    const auto readings = ReadingsOf(name);
    all.insert(all.end(), readings.begin(), readings.end());
    // What the name has in common with one friend. "Ann Maria Lee" shares "ann" and "lee" with
    // "Ann Lee": two words and both ends of its own, so it is near. "Ann Berg" shares only "ann",
    // and one word isn't enough.
    struct shared_t {
        const std::string* last = nullptr;
        int words = 0;
        bool hasOwnFirst = false, hasOwnLast = false, hasTheirFirst = false;
    };
    std::unordered_map<int, shared_t> shared; // by friend; thousands may have the same first name
    std::set<int> namesakes;
    const std::set words(all.begin(), all.end());
    for (const std::string& word : words) {
        // A word that is the whole name of either is enough. Many share a family name.
        const bool isWhole =
            word == together || (own.size() == 1 && std::ranges::find(readings, word) != readings.end());
        const bool isFirst = !own.empty() && word == own.front(), isLast = !own.empty() && word == own.back();
        const auto share = [&](const auto& other) {
            shared_t& both = shared[other.second.id];
            // A friend may be filed under one word several times, with different flags. The word's
            // address tells whether it was counted already, which works because the elements of a
            // set don't move.
            both.words += std::exchange(both.last, &word) != &word;
            both.hasOwnFirst |= isFirst;
            both.hasOwnLast |= isLast;
            both.hasTheirFirst |= other.second.isFirst && other.first == word;
            if (isWhole || other.second.isWhole)
                namesakes.insert(other.second.id);
        };
        const auto [begin, end] = m_friendsByWord.equal_range(word);
        std::for_each(begin, end, share);
        // Without blanks, two spellings of a name needn't split into the same words, so each entry
        // from "\xE3" on is tested for one within the other. Equal words were shared just above.
        if (IsEastAsian(word))
            for (auto other = m_friendsByWord.lower_bound("\xE3"); other != m_friendsByWord.end(); ++other)
                if (other->first != word &&
                    (ContainsName(word, other->first) || ContainsName(other->first, word)))
                    share(*other);
    }
    // The keys are sorted, so those that start with the cut name lie in one run from lower_bound
    // on: "annle" leads to "annlee". A hit here needs no second word in common.
    if (IsCutOff(name)) {
        const std::string start = LookOfName(boost::erase_all_copy(name, ","));
        for (const char* next : {"", "l", "n", "v"}) // with which the last letter looks like another
            if (const std::string begun = Together(NameWords(start + next)); !begun.empty())
                for (auto other = m_friendsByWord.lower_bound(begun);
                     other != m_friendsByWord.end() && other->first.starts_with(begun); ++other)
                    namesakes.insert(other->second.id);
    }
    // Ana and Rui da Silva share two words, but neither the first of hers nor both ends of his.
    for (const auto& [id, both] : shared)
        if (both.words > 1 && ((both.hasOwnFirst && both.hasOwnLast) || both.hasTheirFirst))
            namesakes.insert(id);
    // The friend at this very address is left out; for an unknown address nobody is. The test for
    // a conversation makes no such exception.
    return std::ranges::any_of(namesakes, [&](int id) { return !known || known->GetRecordId() != id; }) ||
           __NamesFriends(name);
}

std::vector<address_t> IEMailAddressManager::GetFriendsCalled(const std::string& name,
                                                              const std::string& address) {
    const auto& writings = GetWritings();
    const address_t own = GetEMailAddress(address);
    const std::string together = Together(NameWords(name));
    const auto [begin, end] = m_friendsByWord.equal_range(together);
    std::vector<address_t> friends;
    for (const auto& [word, other] : std::ranges::subrange(begin, end)) {
        const address_t known = GetEMailAddressById(other.id);
        // isOnly lets in a friend who is just "Ann"; a friend "Ann Lee", also filed under "ann",
        // has neither flag there. writings.at finds each id, as the table of words was built from
        // the same map.
        if (known && known != own && (other.isWhole || other.isOnly) && writings.at(other.id).begun != 0)
            friends.push_back(known);
    }
    return friends;
}

// A conversation with several is called by their short names.
bool IEMailAddressManager::__NamesFriends(const std::string& name) const {
    std::set<std::string> friends;
    for (const std::wstring& one : NamesIn(name)) {
        const std::string look = LookOfName(Utf8(one));
        // With the short names "ann" and "tom" on file, "Ann, Tom" finds two and "Ann, Tim" one.
        // For a cut name, a beginning is enough: if any short name starts with it, the one from
        // lower_bound does.
        const auto known = m_shortNamesOfFriends.lower_bound(look);
        if (!look.empty() && known != m_shortNamesOfFriends.end() &&
            (*known == look || (IsCutOff(name) && known->starts_with(look))))
            friends.insert(look);
    }
    return friends.size() > 1;
}

// "Cleo" would become the friend "Cleo Demo", be it as "Cleo M. Demo" or "Cleo (Demo)". Who was called
// "Cleo Demo" from the start may be the friend, from a second address.
bool IEMailAddressManager::__BecomesFriend(const std::string& name, const std::string& written,
                                           const std::string& address) {
    const words_t known = WordsOf(LookOfName(written));
    const auto isKnown = [&](const std::string& word) { return std::ranges::count(known, word) > 0; };
    // The search through the friends comes last, after the cheap tests. WordsOf splits the new
    // name, because NameWords would drop an addition like "(Demo)" and the new word would go
    // unnoticed.
    return NameWords(written).size() < 2 && !std::ranges::all_of(WordsOf(LookOfName(name)), isKnown) &&
           IsNearNameOfFriend(name, address);
}

// Also in short or in full, unless that is a friend's whole name. Whoever is written to without a name goes
// by the address.
bool IEMailAddressManager::IsWrittenToAs(const std::string& name, const std::string& address) {
    if (GetWriting(address).begunId == 0)
        return false;
    const std::string user = address.substr(0, address.rfind('@'));
    const std::string* const known = FindWrittenName(address);
    if (!known || *known == user) // which is sent where no name is shown
        return IsMadeOf(user, name);
    if (__BecomesFriend(name, *known, address))
        return false;
    const words_t words = NameWords(name), written = NameWords(*known);
    // Equal names give yes, and a name without words on either side gives no; the one return
    // covers both.
    if (words.empty() || written.empty() || Together(words) == Together(written))
        return !words.empty() && !written.empty();
    // One name must be the start of the other: "Ann" fits "Ann Lee" and the reverse, but "Ann
    // Berg" leaves words on both sides. If a friend at another address has the same name, a
    // shorter or longer form doesn't settle who is meant.
    const auto [rest, restWritten] = std::ranges::mismatch(words, written);
    return (rest == words.end() || restWritten == written.end()) && !HasWrittenToNamesake(name, address);
}

EMailNS::writing_t IEMailAddressManager::GetWriting(const std::string& address) {
    const address_t known = GetEMailAddress(address);
    const auto& writings = GetWritings();
    const auto found = known ? writings.find(known->GetRecordId()) : writings.end();
    return found == writings.end() ? writing_t() : found->second;
}

unsigned int IEMailAddressManager::GetLastWrittenToAll(const std::vector<std::string>& addresses) {
    const auto& writings = GetWritings();
    id_set_t ids;
    for (const std::string& address : addresses) {
        const address_t known = GetEMailAddress(address);
        if (!known || !writings.contains(known->GetRecordId()))
            return 0;
        ids.insert(known->GetRecordId());
    }
    return ids.empty() ? 0 : CModelServices(*this).Database()->GetLastWrittenToAll(ids);
}

id_set_t IEMailAddressManager::FindSpammers(const id_set_t& recordIds) const {
    return CModelServices(*this).Database()->GetAddressIdsOfSpam(recordIds);
}

address_t IEMailAddressManager::GetEMailAddress(const std::string& address) const {
    const auto found = m_byAddress.find(AsciiText::Lower(address));
    return found == m_byAddress.end() ? nullptr : found->second;
}

address_t IEMailAddressManager::GetEMailAddressById(int recordId) const {
    const auto found = m_byId.find(recordId);
    return found == m_byId.end() ? nullptr : found->second;
}

address_t IEMailAddressManager::GetOrInsert(const std::string& address) {
    if (const address_t known = GetEMailAddress(address))
        return known;
    const auto row = boost::make_shared<CEMailPureAddressBean>();
    row->SetContext(GetContext());
    row->m_address = row->m_nickname = AsciiText::Lower(address);
    // Writer throws once the account has ended. Asked before the map is touched, it leaves no
    // object behind that would wait for its row in vain.
    CModelServices(*this).Writer()->ASyncEMailAddress(row->m_address);
    // In the map at once, so a second call before the row is stored finds this object and doesn't
    // store the address again.
    return m_byAddress[row->m_address] = CEMailAddress::CreateNew(row);
}

id_set_t IEMailAddressManager::GetEMailAddressIdListByName(const std::vector<std::string>& addresses) const {
    id_set_t ids;
    for (const std::string& address : addresses) {
        if (const auto found = m_byAddress.find(address); found != m_byAddress.end())
            ids.insert(found->second->GetRecordId());
    }
    return ids;
}

template <class Test>
email_address_list_t IEMailAddressManager::__Select(const Test& test, std::size_t limit) const {
    email_address_list_t selected;
    for (const auto& [text, address] : m_byAddress) {
        // The map has no order, so which matches fill a limit is arbitrary.
        if (selected.size() >= limit)
            break;
        if (!text.empty() && test(*address))
            selected.push_back(address);
    }
    return selected;
}

email_address_list_t IEMailAddressManager::GetEMailList() const {
    return __Select([](auto& address) { return !address.IsHidden(); });
}

email_address_list_t IEMailAddressManager::GetFromEMailList() const {
    return __Select([](auto& address) { return !address.IsHidden() && address.GetLatestEMailId() > 0; });
}

email_address_list_t IEMailAddressManager::GetNoEmailAddrList() const {
    return __Select([](auto& address) { return !address.IsHidden() && address.GetLatestEMailTime() == 0; });
}

email_address_list_t IEMailAddressManager::GetFromEMailListByGtoupId(int groupId) const {
    return __Select([&](auto& address) { return !address.IsHidden() && address.GetGroupId() == groupId; });
}

email_address_list_t IEMailAddressManager::GetHiddenAddrList() const {
    return __Select([](auto& address) { return address.IsHidden(); });
}

email_address_list_t IEMailAddressManager::GetAddrListByPrefix(const std::string& key, int limit) const {
    // As a size_t, -1 is the largest number there is, so 0 and negative limits take all matches.
    return __Select([&](auto& address) { return !address.IsHidden() && address.IsContain(key); },
                    limit > 0 ? limit : -1);
}

email_address_list_t IEMailAddressManager::GetEMailListAfter(int createTime) {
    const auto database = CModelServices(*this).Database();
    email_address_list_t addresses;
    id_set_t missing;
    for (const int id : database->GetAddressIdListAfter(createTime)) {
        if (const address_t known = GetEMailAddressById(id))
            addresses.push_back(known);
        else
            missing.insert(id);
    }
    for (const auto& row : database->GetPureEMailAddressList(missing))
        addresses.push_back(__Adopt(row));
    return addresses;
}

email_address_list_t IEMailAddressManager::GetInteractedAddrList() {
    email_address_list_t addresses;
    for (const int id : CModelServices(*this).Database()->GetInteractedAddressId()) {
        if (const address_t known = GetEMailAddressById(id))
            addresses.push_back(known);
    }
    return addresses;
}

void IEMailAddressManager::FilterEmailName(const std::string& key, std::vector<CEMailSmartRenderInfo>& out,
                                           int limit) const {
    for (const address_t& address : GetAddrListByPrefix(key, limit == 0 ? 1 : limit)) {
        out.push_back({address->GetDisplayName(), address->GetEMail(), address->GetDisplayFullName(),
                       address->GetMemo(), address->GetName(), address->IsHidden()});
    }
    // The limit was applied in the map's order, so these needn't be the first of all matches by
    // name. Rows that were in the list before are sorted along.
    std::ranges::sort(out, {},
                      [](const CEMailSmartRenderInfo& row) { return AsciiText::Lower(row.displayName); });
}

bool IEMailAddressManager::UpdateIfExists(const id_set_t& recordIds) {
    for (const auto& row : CModelServices(*this).Database()->GetPureEMailAddressList(recordIds)) {
        const address_t address = GetEMailAddressById(row->addressid);
        if (!address)
            continue;
        // Where another row has the new text already, that one keeps it.
        if (row->m_address != address->GetEMail() && !m_byAddress.emplace(row->m_address, address).second)
            continue;
        // Must come before Reload, since GetEMail reads the old text from the row that Reload
        // replaces. The new text is in the map already.
        if (row->m_address != address->GetEMail())
            m_byAddress.erase(address->GetEMail());
        // A copy of the old name, needed below to find the entry in m_byName once the row has
        // changed.
        const std::string name = address->GetDisplayName();
        address->Reload(row.GetBean());
        if (address->GetDisplayName() == name)
            continue;
        m_byName[LookOfName(name)].erase(address);
        __IndexName(address);
    }
    return false;
}

bool IEMailAddressManager::RemoveCache(const id_set_t& recordIds) {
    for (const int id : recordIds) {
        // The extracted node keeps the object alive, so its address and name can still be read to
        // clear the other two maps.
        if (const auto entry = m_byId.extract(id)) {
            m_byAddress.erase(entry.mapped()->GetEMail());
            m_byName[LookOfName(entry.mapped()->GetDisplayName())].erase(entry.mapped());
        }
    }
    return false;
}

void IEMailAddressManager::Reload() {
    for (const auto& row : CModelServices(*this).Database()->QueryEmailAddressAll())
        __Adopt(row);
}

void IEMailAddressManager::LoadCreated(const id_set_t& recordIds) {
    // For an address from GetOrInsert, __Adopt finds the waiting object by its text and gives it
    // the stored row.
    for (const auto& row : CModelServices(*this).Database()->GetPureEMailAddressList(recordIds))
        __Adopt(row);
}

} // namespace Varnu::PluginNS
