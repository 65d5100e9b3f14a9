/*
 * Caches the address book's labels by id and carries changes on to their rows and address links in
 * the database. A change to an existing label alters the cached object and queues a closure that
 * works by id, so it doesn't depend on that object living on. Creation goes the other way round:
 * the file is written first, and the label enters the map once that has succeeded. The reload
 * methods bring the memory up to what the file holds.
 */
#include "Postwerk/addrbook/model/ContactLabelManager.h"

#include "DllUIWrapper/helper/Callback.h"
#include "DllUIWrapper/helper/format/NameText.h"
#include "Postwerk/addrbook/model/AddrBookAppResource.h"
#include "Postwerk/addrbook/store/ContactDBManager.h"

#include <algorithm>

namespace Varnu::PluginNS {

using EMailNS::CContactLabelBean;
using Manager = IContactLabelManager;

boost::shared_ptr<Manager> Manager::CreateOne(const ab_context_ptr& context) {
    const auto manager = boost::make_shared<Manager>(context);
    manager->ReloadContactLabel();
    return manager;
}

label_ptr Manager::GetContactLabelById(int id) const {
    const auto found = m_labels.find(id);
    return found == m_labels.end() ? nullptr : found->second;
}

std::vector<label_ptr> Manager::GetContactLabelList() const {
    std::vector<label_ptr> labels;
    for (const auto& [id, label] : m_labels)
        labels.push_back(label);
    return labels;
}

bool Manager::IsTitle(const std::string& name) const {
    // Both sides go through LookOfName, so titles are compared by their look, not byte for byte.
    const std::string look = LookOfName(name);
    return std::ranges::any_of(
        m_labels, [&](const auto& entry) { return LookOfName(entry.second->GetTitle()) == look; });
}

void Manager::AsyncCreateContactLabel(const std::string& title, const std::set<std::string>& addresses,
                                      const std::function<void(int labelId)>& done) {
    // Shared by both callbacks, which is how the id given by the database reaches the second one.
    const auto row = boost::make_shared<CContactLabelBean>(CContactLabelBean{0, title});
    GetABContext()->ABAppRes()->Write(
        [row, addresses](ContactDBManager& database) {
            // The label row comes first, as its links need the id.
            row->m_labelId = database.CreateContactLabel(*row)->m_labelId;
            for (const std::string& address : addresses)
                database.CreateContactLabelLink({0, address, row->m_labelId});
        },
        [self = shared_from_this(), row, done](bool stored) {
            if (!stored)
                return;
            // CreateNew reads the addresses back from the links, so it can't run before the write
            // is done.
            self->m_labels.emplace(row->m_labelId, CContactLabel::CreateNew(self->GetABContext(), row));
            CallCopy(done, row->m_labelId);
        });
}

void Manager::DeleteContactLabel(int id) {
    if (!m_labels.erase(id))
        return;
    GetABContext()->ABAppRes()->Write([id](ContactDBManager& database) {
        // The links are deleted before the label they belong to, so that they don't outlive it.
        for (auto& link : database.QueryLinkForContactLabel(id))
            link.Delete();
        database.DeleteContactLabel(id);
    });
}

void Manager::UpdateLabelName(int id, const std::string& title) {
    const auto label = GetContactLabelById(id);
    if (!label)
        return;
    label->SetTitle(title);
    GetABContext()->ABAppRes()->Write([id, title](ContactDBManager& database) {
        // Looked up when the write runs, since the row may be gone by then.
        if (auto row = database.GetContactLabelById(id); row.IsValid()) {
            row->m_title = title;
            row.Update();
        }
    });
}

void Manager::AddAddressListToLabel(int id, const std::vector<std::string>& addresses) {
    const auto label = GetContactLabelById(id);
    if (!label || addresses.empty())
        return;
    GetABContext()->ABAppRes()->Write([id, addresses](ContactDBManager& database) {
        // An address gets one link per label: if the list holds it twice, the second lookup finds
        // the link just made.
        for (const std::string& address : addresses)
            if (!database.GetContactLabelLink(id, address).IsValid())
                database.CreateContactLabelLink({0, address, id});
    });
    for (const std::string& address : addresses)
        label->AddAddress(address);
}

void Manager::RemoveAddressListFromLabel(int id, const std::vector<std::string>& addresses) {
    const auto label = GetContactLabelById(id);
    if (!label || addresses.empty())
        return;
    // The capture copies the list now, before the loop below takes addresses out of what may be
    // the same vector.
    GetABContext()->ABAppRes()->Write([id, addresses](ContactDBManager& database) {
        for (const std::string& address : addresses)
            if (auto link = database.GetContactLabelLink(id, address); link.IsValid())
                link.Delete();
    });
    for (const std::string& address : std::vector(addresses)) // which may be the label's own list
        label->RemoveAddress(address);
}

bool Manager::SetAddressesOfLabel(int id, const std::set<std::string>& addresses) {
    const auto label = GetContactLabelById(id);
    if (!label)
        return false;
    // Both differences are taken before either change. A label with a and b that should hold b and
    // c gives added = {c} and removed = {a}; equal sets give two empty lists, for which nothing is
    // written, and false.
    std::vector<std::string> added(addresses.begin(), addresses.end()), removed = label->GetAddressList();
    std::erase_if(added, [&](const std::string& address) { return label->IsContains(address); });
    std::erase_if(removed, [&](const std::string& address) { return addresses.contains(address); });
    AddAddressListToLabel(id, added);
    RemoveAddressListFromLabel(id, removed);
    return !added.empty() || !removed.empty();
}

void Manager::ReloadContactLabel() {
    // Known labels keep their objects and are not refreshed; ReloadContactLabelByIdList does that.
    for (const auto& row : GetABContext()->ABAppRes()->ContactDatabaseManager()->GetContactLabelList())
        if (!m_labels.contains(row->m_labelId))
            m_labels[row->m_labelId] = CContactLabel::CreateNew(GetABContext(), row.GetBean());
}

void Manager::ReloadContactLabelByIdList(const std::unordered_set<int>& ids) {
    for (const int id : ids)
        if (const auto label = GetContactLabelById(id))
            label->Reload();
}

void Manager::RestLabelLinkCache(const std::unordered_set<int>& ids) {
    for (const int id : ids)
        if (const auto label = GetContactLabelById(id))
            label->ResetAddressList();
}

void Manager::RemoveFromCache(const std::unordered_set<int>& ids) {
    // Whoever still holds the shared pointer keeps the label; it just can't be found by id any
    // more.
    for (const int id : ids)
        m_labels.erase(id);
}

} // namespace Varnu::PluginNS
