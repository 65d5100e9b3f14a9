#pragma once

namespace Varnu::PluginNS {
namespace EMailNS {

// The record id of a row, in a type that can't be taken for the id of another table.
template <class Bean>
class BeanIdT {
public:
    BeanIdT() = default;
    explicit BeanIdT(int id) : m_id(id) {}

    int GetId() const { return m_id; }
    operator int() const { return m_id; }

private:
    int m_id = 0;
};

using CEMailContentBeanID = BeanIdT<class CEMailContentBean>;
using CEMailFolderLinkBeanID = BeanIdT<class CEMailFolderLinkBean>;

} // namespace EMailNS

using EMailNS::CEMailContentBeanID;
using EMailNS::CEMailFolderLinkBeanID;

} // namespace Varnu::PluginNS
