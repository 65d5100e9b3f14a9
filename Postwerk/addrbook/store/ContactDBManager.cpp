/*
 * Keeps an account's contacts in a database file. Init or InitForRead opens it and settles whether
 * the object writes or reads; until then, and after Close, queries answer with nothing. Queries
 * all run through one template that binds their values and treats errors by that role. Changes
 * belong in the work given to InTransaction, which opens the file again if need be, commits, and
 * on an exception rolls back and tells the person.
 */
#include "Postwerk/addrbook/store/ContactDBManager.h"

#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/GuardedCall.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/platform/UILoop.h"
#include "OrmLib/orm/DatabaseError.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/context/PathManager.h"
#include "Postwerk/notify/AppActions.h"

#include <utility>

namespace Varnu::PluginNS {

using namespace EMailNS;
using ZQ::ORM::BeanPointerT;
using ZQ::ORM::CDatabaseError;

namespace {

// For queries that expect one row at most: no row gives an invalid pointer, which callers test
// with IsValid.
template <class Bean>
BeanPointerT<Bean> First(const std::vector<BeanPointerT<Bean>>& rows) {
    return rows.empty() ? BeanPointerT<Bean>() : rows.front();
}

template <class Bean>
void DeleteIfValid(BeanPointerT<Bean> row) {
    if (row.IsValid())
        row.Delete();
}

} // namespace

void ContactDBManager::Init() {
    // Set before opening, as __Open reads it to decide on the read-only attempt and on the
    // message.
    m_isWriter = true;
    __Open();
}

void ContactDBManager::InitForRead() {
    __Open();
}

void ContactDBManager::__Open() {
    // New and Unusable go on from here, so a failed opening can be tried again. Without the
    // application's resources the state stays as it was, and nothing is told.
    if (m_state == State::Open || m_state == State::Closed || !GetContext()->AppRes())
        return;
    // Where nothing can be written, contacts can still be looked at.
    if (__TryOpen(false) || (!m_isWriter && __TryOpen(true))) {
        m_state = State::Open;
        return;
    }
    m_state = State::Unusable;
    if (!m_isWriter) // the writer tells when something is to be written
        __Tell("contacts_unreadable");
}

bool ContactDBManager::__TryOpen(bool readOnly) {
    try {
        const std::wstring path = GetContext()->AppRes()->PathManager()->GetFileInPrivateFolder("contact.db");
        m_database.Open(CCodecConvertHelper::UnicodeToUtf8(path), readOnly);
        // The row types must be known before CreateModel can make their tables.
        __InitModel();
        m_isReadOnly = readOnly;
        // The steps below write, so a read-only connection skips them. Whether its version can be
        // read decides if it counts as open.
        if (int version = 0; readOnly)
            return m_database.QueryDatabaseVersion(&version);
        __Checkversion();
        // Tables and index are made in one transaction, the index last because it names a table.
        BeginTransaction();
        m_database.CreateModel();
        // Without it, the photos are read too when the persons are listed.
        m_database.ExecuteSql("create index if not exists person_in_short on "
                              "contactPersonBean_t(m_personId, m_name, m_nickName, m_groupId)");
        CommintTransaction();
        return true;
    } catch (const std::exception&) {
        LogCaughtException();
        // The flag must go with the connection. Left set, it would make the next BeginTransaction
        // return without starting one.
        m_inTransaction = false;
        m_database.Close();
        return false;
    }
}

void ContactDBManager::__InitModel() {
    m_database.RegisterBeanClass<CContactPersonBean>();
    m_database.RegisterBeanClass<CContactPersonLinkBean>();
    m_database.RegisterBeanClass<CContactFormerAddressBean>();
    m_database.RegisterBeanClass<CContactLabelBean>();
    m_database.RegisterBeanClass<CContactLabelLinkBean>();
    m_database.RegisterBeanClass<CContactGroupBean>();
}

// Only a version below 0 is changed, to 0; others stay.
void ContactDBManager::__Checkversion() {
    if (int version = 0; m_database.QueryDatabaseVersion(&version) && version < 0)
        m_database.SetDatabaseVersion(0);
}

void ContactDBManager::Close() {
    // __Open and InTransaction both turn back at this state, so nothing opens the file again.
    m_state = State::Closed;
    m_database.Close();
}

void ContactDBManager::__Require(int result) {
    if (result != 0)
        throw CDatabaseError("database error: " + m_database.GetTransactionError());
}

void ContactDBManager::BeginTransaction() {
    if (m_inTransaction)
        return;
    __Require(m_database.BeginTransaction());
    m_inTransaction = true;
}

// Does nothing when no transaction is open, so the work may have committed by itself.
void ContactDBManager::CommintTransaction() {
    if (std::exchange(m_inTransaction, false))
        __Require(m_database.CommitTransaction());
}

// The work must not call this again: the inner call would commit what the outer one has begun, and
// a later failure could no longer undo it.
bool ContactDBManager::InTransaction(const std::function<void()>& work) {
    // Before Init and after Close the answer is false without a message.
    if (m_state == State::New || m_state == State::Closed)
        return false;
    __Open(); // the disk may have been full, and have room by now
    try {
        BeginTransaction();
        work();
        CommintTransaction();
        return true;
    } catch (const std::exception&) {
        LogCaughtException();
        // If the beginning itself failed, there is nothing to roll back.
        if (std::exchange(m_inTransaction, false))
            m_database.RollbackTransaction();
        __Tell("contacts_unwritable");
        return false;
    }
}

// May be called on either thread, as the message is shown from the UI loop. The task holds the
// context and not this object, which may be gone by then. It keeps only the pointer to textId, so
// pass a literal.
void ContactDBManager::__Tell(const char* textId) {
    UILoop::Post([context = GetContext(), textId] {
        if (const auto account = context->EMailAccountManager())
            CAppActions::Table().showError(AnyFormatString(
                LangUtils::GetMText(textId), CCodecConvertHelper::Utf8ToUnicode(account->GetAccount())));
    });
}

// The values are bound in their order, the first to place 1. GetContactLabelLink(3, address) thus
// binds 3 to {1} and the address to {2}. With no values nothing is bound, and an empty condition
// gives the whole table.
template <class Bean, class... Values>
std::vector<BeanPointerT<Bean>> ContactDBManager::__Select(const char* condition, const Values&... values) {
    std::vector<BeanPointerT<Bean>> rows;
    if (m_state != State::Open)
        return rows;
    try {
        const auto query = m_database.PrepareQuery<Bean>();
        query->Set(condition);
        [[maybe_unused]] int place = 0;
        (query->Bind(std::to_string(++place), values), ...);
        query->Query(rows);
    } catch (const CDatabaseError&) {
        // The writer passes the error on, so that InTransaction rolls back instead of working on
        // with a false empty answer. The reader tells it once in its life, or each list on the
        // screen would bring another message.
        if (m_isWriter)
            throw;
        LogCaughtException();
        if (!std::exchange(m_toldReader, true))
            __Tell("contacts_unreadable");
    }
    return rows;
}

ContactDBManager::label_t ContactDBManager::GetContactLabelById(int labelId) {
    return First(__Select<CContactLabelBean>("where m_labelId={1}", labelId));
}

std::vector<ContactDBManager::label_t> ContactDBManager::GetContactLabelList() {
    return __Select<CContactLabelBean>("");
}

ContactDBManager::label_link_t ContactDBManager::GetContactLabelLink(int labelId,
                                                                     const std::string& address) {
    return First(__Select<CContactLabelLinkBean>("where m_labelId={1} and m_address={2}", labelId, address));
}

std::vector<ContactDBManager::label_link_t> ContactDBManager::QueryLinkForContactLabel(int labelId) {
    return __Select<CContactLabelLinkBean>("where m_labelId={1}", labelId);
}

ContactDBManager::group_t ContactDBManager::GetContactGroupById(int groupId) {
    return First(__Select<CContactGroupBean>("where m_groupId={1}", groupId));
}

std::vector<ContactDBManager::group_t> ContactDBManager::GetContactGroupByType(int groupType) {
    return __Select<CContactGroupBean>("where m_groupType={1}", groupType);
}

std::vector<ContactDBManager::group_t> ContactDBManager::GetContactGroupList() {
    return __Select<CContactGroupBean>("");
}

ContactDBManager::person_t ContactDBManager::GetContactPersonById(int personId) {
    return First(__Select<CContactPersonBean>("where m_personId={1}", personId));
}

// Goes by way of the link row. An address without one gives an invalid person, as does a link
// whose person is gone.
ContactDBManager::person_t ContactDBManager::GetContactPersonByAddress(const std::string& email) {
    const auto link = GetContactPersonLinkByMail(email);
    return link.IsValid() ? GetContactPersonById(link->m_personId) : person_t();
}

std::vector<ContactDBManager::person_t> ContactDBManager::GetAllContactPersons() {
    // The index person_in_short holds just these columns. The rows come without m_extInfo, so read
    // a person by id before using or storing their vCard.
    return __Select<CContactPersonBean>(
        "select m_personId, m_name, m_nickName, m_groupId from contactPersonBean_t");
}

std::vector<ContactDBManager::person_t> ContactDBManager::GetContactPersonListByGroup(int groupId) {
    return __Select<CContactPersonBean>("where m_groupId={1}", groupId);
}

ContactDBManager::person_link_t ContactDBManager::GetContactPersonLink(int personId,
                                                                       const std::string& email) {
    return First(__Select<CContactPersonLinkBean>("where m_personId={1} and m_address={2}", personId, email));
}

// If several persons have the address, the first row found decides.
ContactDBManager::person_link_t ContactDBManager::GetContactPersonLinkByMail(const std::string& email) {
    return First(__Select<CContactPersonLinkBean>("where m_address={1}", email));
}

std::vector<ContactDBManager::person_link_t> ContactDBManager::GetContactPersonLinkList(int personId) {
    return __Select<CContactPersonLinkBean>("where m_personId={1}", personId);
}

std::vector<ContactDBManager::person_link_t> ContactDBManager::GetAllContactPersonLinks() {
    return __Select<CContactPersonLinkBean>("");
}

std::vector<ContactDBManager::former_address_t> ContactDBManager::GetFormerAddresses() {
    // A read-only connection never ran CreateModel. A query on a table that isn't there would tell
    // the person that contacts can't be read.
    if (m_isReadOnly) // it may lack the table
        return {};
    return __Select<CContactFormerAddressBean>("");
}

// Like the other Create methods, it neither looks at the state nor begins a transaction. Call them
// within InTransaction, so that a failure takes back the rows before it.
ContactDBManager::label_t ContactDBManager::CreateContactLabel(const CContactLabelBean& label) {
    return m_database.CopyBean(label);
}

ContactDBManager::group_t ContactDBManager::CreateAddressGroup(const CContactGroupBean& group) {
    return m_database.CopyBean(group);
}

ContactDBManager::label_link_t ContactDBManager::CreateContactLabelLink(const CContactLabelLinkBean& link) {
    return m_database.CopyBean(link);
}

ContactDBManager::person_t ContactDBManager::CreateContactPerson(const CContactPersonBean& person) {
    return m_database.CopyBean(person);
}

ContactDBManager::person_link_t
ContactDBManager::CreateContactPersonLink(const CContactPersonLinkBean& link) {
    return m_database.CopyBean(link);
}

void ContactDBManager::CreateFormerAddress(const CContactFormerAddressBean& address) {
    m_database.CopyBean(address);
}

// An unknown id is passed over quietly. The label's links stay, and the caller has to delete them.
void ContactDBManager::DeleteContactLabel(int labelId) {
    DeleteIfValid(GetContactLabelById(labelId));
}

void ContactDBManager::DeleteAddressGroup(int groupId) {
    DeleteIfValid(GetContactGroupById(groupId));
}

// The person's address rows stay behind and would still be found by address, so they must go in
// the same transaction.
void ContactDBManager::DeleteContactPerson(int personId) {
    DeleteIfValid(GetContactPersonById(personId));
}

} // namespace Varnu::PluginNS
