#pragma once

#include <boost/shared_ptr.hpp>

#include <string>
#include <vector>

namespace Varnu::PluginNS {

// One recipient of a draft: an address, a label of the address book, or typed text that is neither. UTF-8.
class CDraftAddressMetaInfo {
public:
    enum type_t : int { type_none, type_address, type_label, type_text };

    void SetAddrInfo(const std::string& address, const std::string& title);
    void SetLabelInfo(int labelId, const std::string& title, const std::vector<std::string>& addresses);
    void SetTextInfo(const std::string& text); // an empty one changes nothing

    // Its name may be taken for somebody else's, so the person is shown the address.
    void ShowAddress(bool shows = true) { m_showsAddress = shows; }
    bool ShowsAddress() const { return m_showsAddress; }

    bool IsInited() const { return m_type != type_none; }
    int GetType() const { return m_type; }
    const std::string& GetEMail() const { return m_email; }
    const std::string& GetTitle() const { return m_title; }
    int GetLabelId() const { return m_labelId; }
    const std::string& GetText() const { return m_text; }
    // The members as they were when the entry was made.
    const std::vector<std::string>& GetLabelAddrList() const { return m_labelAddrList; }

    std::string GetDisplayName() const; // the title, if it is shown, or else what stands before the at sign
    std::string GetInputFormat() const; // Ann<ann@example.org>, Team[3]

private:
    type_t m_type = type_none;
    std::string m_email;
    std::string m_title;
    int m_labelId = 0;
    std::vector<std::string> m_labelAddrList;
    std::string m_text;
    bool m_showsAddress = false;
};

// A draft's To, Cc or Bcc, and the JSON text in which it is stored. One thread at a time.
class CDraftAddressMetaInfoList {
public:
    using entry_ptr = boost::shared_ptr<CDraftAddressMetaInfo>;

    static boost::shared_ptr<CDraftAddressMetaInfoList> CreateByAddress(const std::string& address);
    static boost::shared_ptr<CDraftAddressMetaInfoList>
    CreateByAddrList(const std::vector<std::string>& addresses);

    CDraftAddressMetaInfoList() = default;
    // What is no JSON becomes one text entry.
    explicit CDraftAddressMetaInfoList(const std::string& stored);

    // Entries that are not filled in, empty addresses and empty texts are dropped.
    void Add(const entry_ptr& entry);
    void AddAddress(const std::string& address, const std::string& title);
    void AddText(const std::string& text);

    std::vector<entry_ptr>& GetList() { return m_entries; }
    const std::vector<entry_ptr>& GetList() const { return m_entries; }

    std::string ToJson() const;
    void GetBuffer(std::vector<unsigned char>& bytes) const;

    // The program doesn't call what follows.
    void AddLabel(int labelId, const std::string& title, const std::vector<std::string>& addresses);

private:
    std::vector<entry_ptr> m_entries;
};

} // namespace Varnu::PluginNS
