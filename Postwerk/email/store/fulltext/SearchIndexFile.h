#pragma once

#include "Postwerk/email/store/EMailDatabase.h"
#include "Postwerk/email/store/fulltext/EMailFullTextSearchDatabase.h"

#include <mutex>
#include <optional>
#include <unordered_map>

namespace Varnu::PluginNS {

// What is to become of one mail's row. What is not given stays, and is written as kRules say now.
struct index_change_t {
    int mailId = 0;
    bool remove = false; // comes first
    boost::shared_ptr<const FullTextContext_t> header{};
    std::optional<std::string> text{};
};

// "ft.db": a full-text row for each mail, numbered as the mail is, and beside it a small table that sorts the
// hits and says what each row holds. It is opened by the first operation that finds it closed. Failures throw
// CDatabaseError. One thread at a time.
class CSearchIndexFile {
public:
    enum Content { kHeader = 1, kText = 2 };
    // By which rules a row's texts were written stands above these bits. Raise it by 4 when texts are to be
    // found in more ways: catching up then writes the older rows anew.
    static constexpr int kRules = 8;

    explicit CSearchIndexFile(const boost::shared_ptr<CEMailContext>& context) : m_database(context) {}

    void Apply(std::vector<index_change_t> changes); // all or none
    std::vector<std::string> Search(const CEMailFullTextSearchDatabase::conditions_t& conditions,
                                    const CEMailFullTextSearchDatabase::names_t& names, int limit);
    std::unordered_map<int, int> ListContents(); // the bits of Content and the rules, by mail id

    // Leaves word for the next start that the file holds all mails, with all that is stored of them.
    void LeaveComplete();
    // How many mails that were, without those of older rules, and -1 without such a word. It is given once,
    // or a crash would leave it behind.
    int TakeComplete();

    // True once, after a failure by which the file has turned out to be damaged. It is gone then, and can be
    // made anew from the mails.
    bool RemoveIfDamaged();

    void Interrupt(); // from any thread
    void Close();

private:
    void __Open();
    void __MakeOrderTable();
    void __Transaction(const boost::function<void()>& work);
    void __Remove(int mailId);
    void __Write(const index_change_t& change, int heldContents);

    // Damage to the index costs the person nothing that they would have to be told of.
    class CIndexDatabase : public EMailNS::CEMailDatabase {
    public:
        using CEMailDatabase::CEMailDatabase;
        void OnFileFailure(ZQ::ORM::FileFailure failure) override;
        bool isDamaged = false;
    };

    CIndexDatabase m_database;
    std::mutex m_openMutex; // against Interrupt
    bool m_isOpen = false;
    bool m_wasRemoved = false;
};

} // namespace Varnu::PluginNS
