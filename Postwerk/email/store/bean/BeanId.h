#pragma once

namespace Varnu::PluginNS {
namespace EMailNS {

// The record id of a row, in a type that can't be taken for the id of another table.
class CBeanId {
public:
    CBeanId() = default;
    explicit CBeanId(int id) : m_id(id) {}

    int GetId() const { return m_id; }
    operator int() const { return m_id; }

private:
    int m_id = 0;
};

struct CEMailContentBeanID : CBeanId {
    using CBeanId::CBeanId;
};

struct CEMailFolderLinkBeanID : CBeanId {
    using CBeanId::CBeanId;
};

} // namespace EMailNS

using EMailNS::CEMailContentBeanID;
using EMailNS::CEMailFolderLinkBeanID;

} // namespace Varnu::PluginNS
