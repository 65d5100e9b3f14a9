/*
 * Keeps the sections of an address book as lists of items and carries out the edits made to it.
 * PrepareSectionData builds m_raw from the groups, labels and persons; m_filtered holds what is
 * shown, either the same sections or filtered copies. Most edits change both the managers and
 * m_raw and end in __Changed, which filters again and asks the views to refresh. Creation is
 * asynchronous: its callbacks hold a shared pointer to the object, which must be owned by one, and
 * add the new items once the ids are known.
 */
#include "Postwerk/addrbook/ui/list/AddrBookListSectionData.h"

#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/Callback.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/addrbook/model/AddrBookAppResource.h"
#include "Postwerk/addrbook/model/ContactDetails.h"
#include "Postwerk/addrbook/model/ContactGroupManager.h"
#include "Postwerk/addrbook/model/ContactLabelManager.h"
#include "Postwerk/addrbook/ui/AddrBookTexts.h"
#include "Postwerk/addrbook/ui/PickupContactsForm.h"
#include "Postwerk/addrbook/ui/SortHelper.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/folder/EMailFolderMapping.h"
#include "Postwerk/email/store/EMailWriteDatabaseLoop.h"
#include "Postwerk/email/sync/folder/EMailFolderSyncManager.h"
#include "Postwerk/notify/EMailUINotifyManager.h"
#include "Postwerk/notify/GlobalNotificationManager.h"

#include <boost/algorithm/string.hpp>

namespace Varnu::UI {

using namespace PluginNS;
using namespace AddrBook;
using SectionData = CAddrBookListSectionData;

namespace {

struct CSectionDataOfAccounts : CLazyInstanceT<CSectionDataOfAccounts> {
    std::map<int, boost::shared_ptr<SectionData>> byContextId;
    // A deleted account's data is dropped here; whoever still holds a pointer keeps the object
    // alive.
    CTypedNotifyWrapper contextDeleted =
        G::GlobalNotificationManager()->onContextDeleted.Add([this](int id) { byContextId.erase(id); });
};

buddy_item_ptr ItemOf(const CContactLabel& label) {
    const auto item = boost::make_shared<Cell::CLabelInfoItem>(label.GetLabelId(), label.GetAddressList(),
                                                               label.GetTitle());
    item->SetCategoryId(contact_labels);
    return item;
}

SectionData::ids_t IdsOf(const std::vector<person_ptr>& persons) {
    SectionData::ids_t ids;
    for (const person_ptr& person : persons)
        ids.insert(person->GetPersonId());
    return ids;
}

// A moment later, so that the text before it can be read.
void ShowProgress(const std::wstring& text, int percent) {
    UILoop::DelayPost(
        [=] {
            // Looked up when the pause is over, as the form may have been closed by then.
            if (const auto form = IAddrBookPickupCntctsFormAction::GetIfOpen())
                form->UpdateUI(text, percent);
        },
        IAddrBookPickupCntctsFormAction::kPause);
}

} // namespace

boost::shared_ptr<SectionData> SectionData::GetAddrBookDataAction(const ab_context_ptr& context) {
    if (!context || context->IsStopped())
        return nullptr;
    auto& data = CSectionDataOfAccounts::GetInstance()->byContextId[context->GetContextId()];
    // A context with a known id may still be a new object; the data of the old one is then
    // replaced, not reused.
    if (!data || data->GetABContext() != context)
        data = boost::make_shared<SectionData>(context);
    return data;
}

SectionData::CAddrBookListSectionData(const ab_context_ptr& context)
    : CAddrBookContextObject(context)
    , m_infoUpdated(G::GlobalNotificationManager()->onContactInfoUpdated.Add(
          [this](int personId, int labelId) { __UpdateItems(personId, labelId); })) {}

SectionData::section_ptr SectionData::__FindByType(int type) const {
    const auto found =
        std::ranges::find(m_raw, type, [](const auto& section) { return section->sectionType; });
    return found == m_raw.end() ? nullptr : *found;
}

SectionData::section_ptr SectionData::__FindByGroup(int groupId) const {
    const auto found = std::ranges::find_if(m_raw, [&](const section_ptr& section) {
        // The labels' section has a type as its id, not a group id, so without this test a group
        // with the same number could find it.
        return section->sectionId == groupId && section->sectionType != contact_labels;
    });
    return found == m_raw.end() ? nullptr : *found;
}

// Before My Buddies.
SectionData::section_ptr SectionData::__AddSection(int type, const contact_group_ptr& group) {
    const auto section = boost::make_shared<groupItemSection_t>();
    section->sectionId = group ? group->GetGroupId() : type;
    section->title = group ? group->GetWGroupTitle() : LangUtils::GetMText(contact_type_name[type]);
    section->sectionType = type;
    // Without a My Buddies section __FindByType gives null, which m_raw doesn't hold, so find
    // returns the end and the section is appended. PrepareSectionData thus gets its sections in
    // the order of its calls, and one created later lands just before My Buddies.
    m_raw.insert(std::ranges::find(m_raw, __FindByType(contact_buddies)), section);
    return section;
}

void SectionData::PrepareSectionData() {
    const auto groups = _Groups();
    m_raw.clear();
    __AddSection(contact_vip, groups->GetVip());
    const auto labels = __AddSection(contact_labels, nullptr);
    for (const label_ptr& label : _Labels()->GetContactLabelList())
        labels->itemList.push_back(ItemOf(*label));
    for (const contact_group_ptr& group : groups->GetCustomizedGroupList())
        __AddSection(contact_custom, group);
    __AddSection(contact_buddies, groups->GetContactGroupByType(contact_buddies));
    __FillInSections(_Persons()->GetContactPersonList());
    // Only pointers are copied, so both lists share their sections. A filter puts new section
    // objects into m_filtered, and that difference is what IsFiltered sees.
    m_filtered = m_raw;

    // Until the groups are ready the list holds what there is; the second run clears m_raw and
    // builds it anew.
    if (!groups->IsReady())
        groups->WhenReady([self = shared_from_this()] {
            self->PrepareSectionData();
            self->__Changed();
        });
}

// A person whose group has no section stands among My Buddies: nobody is out of sight.
void SectionData::__FillInSections(const std::vector<person_ptr>& persons) {
    // Gathered by section first, so that a section is sorted once however many persons it gets,
    // and untouched ones aren't sorted at all.
    std::map<section_ptr, std::vector<buddy_item_ptr>> added;
    for (const person_ptr& person : persons) {
        const auto own = __FindByGroup(person->GetGroupId());
        const auto section = own ? own : __FindByType(contact_buddies);
        // No section is found before PrepareSectionData has run; the persons are then left out
        // here and come in with that call.
        if (!section || person->IsEmpty())
            continue;
        const auto item = boost::make_shared<Cell::CAddressInfoItem>(
            person->GetName(), person->GetAddressList(), person->GetPersonId());
        item->SetCategoryId(section->sectionId);
        added[section].push_back(item);
    }
    for (const auto& [section, items] : added) {
        section->itemList.insert(section->itemList.end(), items.begin(), items.end());
        std::ranges::stable_sort(section->itemList, CSortHelper::CompareBuddyInfoItem);
    }
}

// Changes m_raw alone. A filtered section has an item list of its own and keeps the items until
// __Changed filters again.
void SectionData::__RemovePersonFromCache(const ids_t& personIds) {
    for (const section_ptr& section : m_raw)
        if (section->sectionType != contact_labels)
            std::erase_if(section->itemList,
                          [&](const auto& item) { return personIds.contains(item->GetItemId()); });
}

// Also those out of sight. The notification names no account, so it may change nothing.
void SectionData::__UpdateItems(int personId, int labelId) {
    // An id of 0 stands for the kind that didn't change: UpdateLabel sends (0, labelId),
    // ChangePersonNameInfo passes (personId, 0). The section type is compared as well as the id,
    // for a label and a person may have the same number. Filtered sections share the items, so a
    // change shows there too.
    const auto person = _Persons()->GetContactPersonById(personId);
    const auto label = _Labels()->GetContactLabelById(labelId);
    for (const section_ptr& section : m_raw) {
        const bool holdsLabels = section->sectionType == contact_labels;
        for (const buddy_item_ptr& item : section->itemList) {
            if (holdsLabels && label && item->GetItemId() == labelId) {
                item->SetTitle(label->GetTitle());
                item->SetAddressList(label->GetAddressList());
            } else if (!holdsLabels && person && item->GetItemId() == personId) {
                item->SetTitle(person->GetName());
                // For an empty person the item keeps the addresses it had.
                if (!person->IsEmpty())
                    item->SetAddressList(person->GetAddressList());
            }
        }
    }
}

const SectionData::sections_t& SectionData::FilterSectionList(const std::string& personText,
                                                              const std::string& labelText) {
    if (personText != m_personText || labelText != m_labelText) {
        m_personText = personText;
        m_labelText = labelText;
        __Filter();
    }
    return m_filtered;
}

void SectionData::__Filter() {
    if (m_personText.empty() && m_labelText.empty()) {
        m_filtered = m_raw;
        return;
    }
    // With only a person text the labels' section is left out, with only a label text the others
    // are; with both, the labels come last, whatever their place in m_raw.
    m_filtered.clear();
    for (const section_ptr& section : m_raw)
        if (!m_personText.empty() && section->sectionType != contact_labels)
            m_filtered.push_back(__GetFilterSection(*section, m_personText));
    if (const auto labels = m_labelText.empty() ? nullptr : GetRawLabelSection())
        m_filtered.push_back(__GetFilterSection(*labels, m_labelText));
    if (std::ranges::all_of(m_filtered, [](const auto& section) { return section->itemList.empty(); }))
        m_filtered.clear(); // the list says so
}

SectionData::section_ptr SectionData::__GetFilterSection(const groupItemSection_t& section,
                                                         const std::string& text) const {
    std::vector<std::string> words;
    // Separators next to each other leave an empty word between them: "ann, lee" becomes "ann", ""
    // and "lee".
    boost::split(words, text, boost::is_any_of(" ,"));
    // A new section over the same items, so that filtering never takes anything out of m_raw.
    groupItemSection_t found{section.sectionId, section.title, {}, section.sectionType};
    for (const buddy_item_ptr& item : section.itemList)
        if (item->Filter(words))
            found.itemList.push_back(item);
    // __FillInSections sorts the persons, but labels are added in the manager's order, so their
    // matches may need sorting.
    if (!std::ranges::is_sorted(found.itemList, CSortHelper::CompareBuddyInfoItem))
        std::ranges::stable_sort(found.itemList, CSortHelper::CompareBuddyInfoItem);
    return boost::make_shared<groupItemSection_t>(std::move(found));
}

// At once, for the table must not ask for rows that have gone.
void SectionData::__Changed() {
    __Filter();
    G::GlobalNotificationManager()->onRequestRefreshCntctList.Fire();
}

void SectionData::CreateSection(const std::wstring& name) {
    _Groups()->AsyncCreateAddressGroup(Utf8(name), [self = shared_from_this()](int groupId) {
        // An empty m_raw means that the sections weren't prepared yet; the new group comes in when
        // they are.
        if (!self->m_raw.empty())
            self->__AddSection(contact_custom, self->_Groups()->GetContactGroupById(groupId));
        self->__Changed();
    });
}

void SectionData::ChangeSectionName(int sectionId, const std::wstring& name) {
    if (const auto section = __FindByGroup(sectionId))
        section->title = name;
    _Groups()->UpdateGroupTitle(sectionId, Utf8(name));
    __Changed();
}

void SectionData::DeleteSection(int sectionId) {
    const auto groups = _Groups();
    // Only a customized group can go: for VIP, My Buddies or an unknown id nothing is removed and
    // only the refresh is sent.
    if (const auto group = groups->GetContactGroupById(sectionId);
        group && group->GetGroupType() == contact_custom) {
        // Taken before the group is deleted, and put back only after its section is gone:
        // __FillInSections could otherwise find the old section by the persons' group id.
        const auto persons = group->GetPersonList();
        groups->DeleteContactGroup(sectionId);
        groups->RemoveFromCache({sectionId});
        std::erase(m_raw, __FindByGroup(sectionId));
        __FillInSections(persons);
    }
    __Changed();
}

std::vector<person_ptr> SectionData::__OwnersOf(const addresses_t& addresses) const {
    std::vector<person_ptr> owners;
    ids_t ids;
    // A person found by several addresses is listed once, as insert reports false from the second
    // time on.
    for (const std::string& address : addresses)
        if (const auto owner = _Persons()->GetContactPersonByAddr(address);
            owner && ids.insert(owner->GetPersonId()).second)
            owners.push_back(owner);
    return owners;
}

bool SectionData::__HasVip(const std::vector<person_ptr>& persons) const {
    const auto vip = _Groups()->GetVip();
    return vip &&
           std::ranges::any_of(persons, [&](const auto& p) { return p->GetGroupId() == vip->GetGroupId(); });
}

void SectionData::MoveAddressList(const addresses_t& addresses, int sectionId) {
    auto persons = __OwnersOf(addresses);
    // Whoever is already there needs no move, and so causes no VIP notification either.
    std::erase_if(persons, [&](const person_ptr& person) { return person->GetGroupId() == sectionId; });
    // Asked before the move and again after it, as the move changes the persons' group: the first
    // catches those who leave VIP, the second those who enter.
    const bool hadVip = __HasVip(persons);
    _Groups()->AddPersonListToGroup(sectionId, persons);
    // The old items go first, or a moved person would stand in two sections.
    __RemovePersonFromCache(IdsOf(persons));
    __FillInSections(persons);
    __Changed();
    if (hadVip || __HasVip(persons))
        G::GlobalNotificationManager()->onVIPContactGroupTypeChanged.Fire();
}

void SectionData::DeleteAddressList(const addresses_t& addresses) {
    DeletePersonList(IdsOf(__OwnersOf(addresses)));
}

void SectionData::DeletePersonList(const ids_t& personIds) {
    // The persons are kept here because their ids may find nothing after the deletion, and
    // __HasVip still needs their groups.
    std::vector<person_ptr> persons;
    for (const int id : personIds)
        if (const auto person = _Persons()->GetContactPersonById(id))
            persons.push_back(person);
    // Done before the deletion, as GetAddressesOnlyOf reads the persons who go from the manager's
    // list.
    for (const std::string& address : GetAddressesOnlyOf(personIds))
        ReplaceInLabels(address, "");
    __RemovePersonFromCache(personIds);
    for (const int id : personIds)
        _Persons()->DeleteContactPerson(id);
    __Changed();
    if (__HasVip(persons))
        G::GlobalNotificationManager()->onVIPContactGroupTypeChanged.Fire();
}

// Collects the addresses of those who go and of those who stay, and subtracts: if a leaving person
// has a and b, and another who stays has B, only a is returned.
SectionData::addresses_t SectionData::GetAddressesOnlyOf(const ids_t& personIds) const {
    const auto addCardOf = [](const person_ptr& owner, addresses_t& addresses) {
        const CContactCardText card(*owner); // outlives the loop
        for (const auto& row : card.GetDetails().emails)
            addresses.insert(AsciiText::Lower(row.value));
    };
    addresses_t theirs, others;
    for (const person_ptr& person : _Persons()->GetContactPersonList()) {
        const bool goes = personIds.contains(person->GetPersonId());
        for (const std::string& address : person->GetAddressList())
            (goes ? theirs : others).insert(AsciiText::Lower(address));
        if (!goes)
            continue;
        addCardOf(person, theirs); // a duplicate that went before may have left one there
        // Of all cards, which may hold photos, only those that may be the same person's.
        for (const person_ptr& namesake : _Persons()->GetNamesakes(person->GetName(), person))
            if (!personIds.contains(namesake->GetPersonId()))
                addCardOf(namesake, others);
    }
    std::erase_if(theirs, [&](const std::string& address) { return others.contains(address); });
    return theirs;
}

void SectionData::ChangePersonNameInfo(int personId, const std::string& name, const std::string& nickName) {
    _Persons()->UpdatePersonName(personId, name);
    _Persons()->UpdatePersonNickName(personId, nickName);
    __UpdateItems(personId, 0);
}

void SectionData::CreateLabel(const std::string& title, const std::vector<std::string>& addresses) {
    _Labels()->AsyncCreateContactLabel(
        title, {addresses.begin(), addresses.end()}, [self = shared_from_this()](int labelId) {
            const auto label = self->_Labels()->GetContactLabelById(labelId);
            if (const auto section = label ? self->GetRawLabelSection() : nullptr)
                section->itemList.push_back(ItemOf(*label));
            self->__Changed();
        });
}

void SectionData::UpdateLabel(int labelId, const std::string& title, const addresses_t& addresses) {
    const auto label = _Labels()->GetContactLabelById(labelId);
    if (!label)
        return;
    const bool renamed = title != label->GetTitle();
    if (renamed)
        _Labels()->UpdateLabelName(labelId, title);
    // SetAddressesOfLabel stands first, because || would skip it after a rename.
    if (_Labels()->SetAddressesOfLabel(labelId, addresses) || renamed)
        UILoop::Post([labelId] {
            G::GlobalNotificationManager()->onRequestUpdtGrpCntctCrdList.Fire();
            G::GlobalNotificationManager()->onContactInfoUpdated.Fire(0, labelId);
        });
}

void SectionData::ReplaceInLabels(const std::string& address, const std::string& by) {
    for (const label_ptr& label : _Labels()->GetContactLabelList()) {
        addresses_t members(label->GetAddressList().begin(), label->GetAddressList().end());
        // erase_if returns how many were removed, and labels with 0 are passed over. With members
        // a and B, replacing b by c gives a and c; if c was there already, the set keeps one.
        if (!std::erase_if(members, [&](const auto& member) {
                return AsciiText::Lower(member) == AsciiText::Lower(address);
            }))
            continue;
        if (!by.empty())
            members.insert(by);
        UpdateLabel(label->GetLabelId(), label->GetTitle(), members);
    }
}

void SectionData::RemoveLabelList(const ids_t& labelIds) {
    for (const int id : labelIds)
        _Labels()->DeleteContactLabel(id);
    if (const auto section = GetRawLabelSection())
        std::erase_if(section->itemList,
                      [&](const auto& item) { return labelIds.contains(item->GetItemId()); });
    __Changed();
}

void SectionData::CreateNewPerson(const std::string& name, const std::string& nickName,
                                  const std::string& address, const std::string& extInfo,
                                  const created_t& done) {
    CreateNewPerson(name, nickName, std::vector{address}, extInfo, done);
}

void SectionData::CreateNewPerson(const std::string& name, const std::string& nickName,
                                  const std::vector<std::string>& addresses, const std::string& extInfo,
                                  const created_t& done) {
    new_person_t person{name, nickName, extInfo, 0, {}};
    for (const std::string& address : addresses)
        person.addresses.insert(AsciiText::Lower(address));
    // The list has one person, so one id is expected; none means that nobody was created, and done
    // gets null.
    CreateNewPersonList({person}, [persons = _Persons(), done](const ids_t& ids) {
        CallCopy(done, ids.empty() ? nullptr : persons->GetContactPersonById(*ids.begin()));
    });
}

void SectionData::CreateNewPersonList(std::vector<new_person_t> persons,
                                      const std::function<void(ids_t)>& done) {
    const auto self = shared_from_this();
    // Without ready groups the id of My Buddies may be missing, so the call waits and starts again
    // from the top with its own copy of the persons.
    if (!_Groups()->IsReady())
        return _Groups()->WhenReady([self, persons, done] { self->CreateNewPersonList(persons, done); });

    const auto manager = _Persons();
    const auto buddies = _Groups()->GetContactGroupByType(contact_buddies);
    for (new_person_t& person : persons) {
        person.groupId = buddies ? buddies->GetGroupId() : 0;
        std::erase_if(person.addresses,
                      [&](const auto& address) { return !!manager->GetContactPersonByAddr(address); });
    }
    // Owned addresses are already taken out: a person with two, one of them known, is created with
    // the other; with both known he is dropped.
    std::erase_if(persons, [](const new_person_t& person) { return person.addresses.empty(); });
    // Here done runs before this method returns, so a caller must have set its own state before
    // the call.
    if (persons.empty())
        return CallCopy(done, ids_t());

    manager->AsyncCreatePersonList(std::move(persons), [self, manager, done](const ids_t& ids) {
        std::vector<person_ptr> created;
        for (const int id : ids)
            created.push_back(manager->GetContactPersonById(id));
        // The sections are filled before done runs, so that it finds the new persons in them.
        self->__FillInSections(created);
        self->__Changed();
        CallCopy(done, ids);
    });
}

void SectionData::MigrateAgainWhenSentMailHasCome() {
    const auto services = GetContext()->AppRes();
    const int sentId = services->EMailFolderMapping()->GetFolderId(folder_sent);
    // Subscribed before the request below, so that its end isn't missed. The handler holds a plain
    // this, as m_sentSynced belongs to the object.
    m_sentSynced = GetContext()->UINotifyManager()->onEMailInFolderSyncFinished.Add(
        [this, sentId, isAskedAgain = false](int folderId, int status) mutable {
            // Other folders and a status other than 0 don't count. The first end that does asks
            // for the folder again, since isAskedAgain was false; the second goes on to migrate.
            if (folderId != sentId || status != 0)
                return;
            // The first may have begun before what the person has just sent on another device.
            if (!std::exchange(isAskedAgain, true))
                return GetContext()->AppRes()->EMailFolderSyncManager()->ReceiveFolder(sentId, false);
            // Behind the first round's writes, whose persons would be made twice.
            const auto migrate = [self = shared_from_this()] {
                // The way leads through the mail database loop, the UI loop and this empty write,
                // and only then to AsyncMigrateContacts.
                self->GetABContext()->ABAppRes()->Write(
                    [](auto&) {}, [self](bool) { self->AsyncMigrateContacts({}, true); });
            };
            // The mails may not be stored yet.
            EMailNS::CEMailWriteDatabaseLoop::GetInstance()->SafePost([migrate] { UILoop::Post(migrate); });
            // Last in the handler, for dropping the subscription may destroy this lambda with all
            // it has captured.
            m_sentSynced = {};
        });
    services->EMailFolderSyncManager()->ReceiveFolder(sentId, false);
}

void SectionData::AsyncMigrateContacts(const std::function<void(bool)>& done, bool again) {
    const auto self = shared_from_this();
    _Persons()->AsyncMigrateContacts(
        [self, done](int result) {
            // Only a result above 0 counts as success and shows the final progress; the rebuild
            // and the notifications follow in either case.
            if (result > 0)
                ShowProgress(LangUtils::GetMText("Finish picking up data."), 100);
            self->PrepareSectionData(); // after a failure too, for one of the groups may have been stored
            self->__Changed();
            G::GlobalNotificationManager()->onVIPContactGroupTypeChanged.Fire();
            CallCopy(done, result > 0);
        },
        [self](int groupId, int percent) {
            // A group that isn't found leaves its place in the text blank.
            const auto group = self->_Groups()->GetContactGroupById(groupId);
            ShowProgress(AnyFormatString(LangUtils::GetMText("Start picking up %1% data ..."),
                                         group ? group->GetWGroupTitle() : L""),
                         percent);
        },
        again);
}

} // namespace Varnu::UI
