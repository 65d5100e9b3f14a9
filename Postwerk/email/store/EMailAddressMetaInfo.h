#pragma once

#include <boost/shared_ptr.hpp>

#include <string>
#include <vector>

namespace Varnu::PluginNS {
namespace EMailNS {

// Stands for the address of a sender who has none.
constexpr char kNoAddress[] = "\"\"";

// An address and its display name, as the sender column of a mail holds them. Bytes that can't be read give
// an empty one.
class EMailAddressMetaInfo {
public:
    EMailAddressMetaInfo() = default;
    EMailAddressMetaInfo(const std::string& email, const std::string& title)
        : m_email(email)
        , m_title(title) {}
    // Without a stored title, what stands before the last "@" becomes it.
    explicit EMailAddressMetaInfo(const std::vector<unsigned char>& buffer);

    const std::string& GetEMail() const { return m_email; }
    const std::string& GetTitle() const { return m_title; }
    const std::string& GetDisplayName() const { return m_title.empty() ? m_email : m_title; }
    void GetBuffer(std::vector<unsigned char>& out) const;

private:
    std::string m_email;
    std::string m_title;
};

// The same for the columns that hold several. No title is made up here.
class EMailAddressMetaInfoList {
public:
    using list_t = std::vector<boost::shared_ptr<EMailAddressMetaInfo>>;

    EMailAddressMetaInfoList() = default;
    explicit EMailAddressMetaInfoList(const std::vector<unsigned char>& buffer);

    void Add(const std::string& email, const std::string& title);
    const list_t& GetList() const { return m_list; }
    void GetBuffer(std::vector<unsigned char>& out) const;

private:
    list_t m_list;
};

} // namespace EMailNS

using EMailNS::EMailAddressMetaInfo;
using EMailNS::EMailAddressMetaInfoList;

} // namespace Varnu::PluginNS
