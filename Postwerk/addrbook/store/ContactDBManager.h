#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"
#include "OrmLib/orm/Database.h"
#include "Postwerk/addrbook/store/ContactBeans.h"

#include <functional>
#include <vector>

namespace Varnu::PluginNS {

// One connection to an account's "contact.db". An account has two: the UI thread reads through one, tasks on
// the application loop write through the other. Addresses are compared byte for byte.
//
// Failures of the writer throw CDatabaseError. The reader tells the person, and answers as for an empty file.
class ContactDBManager : public CBaseContextObject {
public:
    using person_t = ZQ::ORM::BeanPointerT<EMailNS::CContactPersonBean>;
    using person_link_t = ZQ::ORM::BeanPointerT<EMailNS::CContactPersonLinkBean>;
    using former_address_t = ZQ::ORM::BeanPointerT<EMailNS::CContactFormerAddressBean>;
    using label_t = ZQ::ORM::BeanPointerT<EMailNS::CContactLabelBean>;
    using label_link_t = ZQ::ORM::BeanPointerT<EMailNS::CContactLabelLinkBean>;
    using group_t = ZQ::ORM::BeanPointerT<EMailNS::CContactGroupBean>;

    using CBaseContextObject::CBaseContextObject;

    // Each opens the file, and makes what it lacks. One that can't be opened is left as it is, and the writer
    // tries again with each transaction.
    void Init();
    void InitForRead();
    void Close(); // for good
    bool IsOpen() const { return m_state == State::Open; }

    // They don't nest: a second call does nothing.
    void BeginTransaction();
    void CommintTransaction();
    // What the work writes is kept whole or not at all. False when not; the person has been told then.
    bool InTransaction(const std::function<void()>& work);

    label_t GetContactLabelById(int labelId);
    std::vector<label_t> GetContactLabelList();
    label_link_t GetContactLabelLink(int labelId, const std::string& address);
    std::vector<label_link_t> QueryLinkForContactLabel(int labelId);

    group_t GetContactGroupById(int groupId);
    std::vector<group_t> GetContactGroupByType(int groupType);
    std::vector<group_t> GetContactGroupList();

    person_t GetContactPersonById(int personId);
    std::vector<person_t> GetAllContactPersons(); // without their vCards
    std::vector<person_t> GetContactPersonListByGroup(int groupId);
    person_link_t GetContactPersonLink(int personId, const std::string& email);
    person_link_t GetContactPersonLinkByMail(const std::string& email);
    std::vector<person_link_t> GetContactPersonLinkList(int personId);
    std::vector<person_link_t> GetAllContactPersonLinks();
    std::vector<former_address_t> GetFormerAddresses(); // the latest last

    // Each inserts a copy, which gets the new key.
    label_t CreateContactLabel(const EMailNS::CContactLabelBean& label);
    group_t CreateAddressGroup(const EMailNS::CContactGroupBean& group);
    label_link_t CreateContactLabelLink(const EMailNS::CContactLabelLinkBean& link);
    person_t CreateContactPerson(const EMailNS::CContactPersonBean& person);
    person_link_t CreateContactPersonLink(const EMailNS::CContactPersonLinkBean& link);
    void CreateFormerAddress(const EMailNS::CContactFormerAddressBean& address);

    // Each deletes that one row.
    void DeleteContactLabel(int labelId);
    void DeleteAddressGroup(int groupId);
    void DeleteContactPerson(int personId);

    // The program doesn't call what follows.
    person_t GetContactPersonByAddress(const std::string& email);

private:
    enum class State { New, Open, Unusable, Closed };

    void __Open();
    bool __TryOpen(bool readOnly);
    void __InitModel();
    void __Checkversion();
    void __Require(int result);
    void __Tell(const char* textId);
    // The condition's places are called {1}, {2}.
    template <class Bean, class... Values>
    std::vector<ZQ::ORM::BeanPointerT<Bean>> __Select(const char* condition, const Values&... values);

    ZQ::ORM::CDatabase m_database;
    State m_state = State::New;
    bool m_isWriter = false;
    bool m_isReadOnly = false;
    bool m_inTransaction = false;
    bool m_toldReader = false; // that something can't be read
};

using IContactDBManager = ContactDBManager;

} // namespace Varnu::PluginNS
