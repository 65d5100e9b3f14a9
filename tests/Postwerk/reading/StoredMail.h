#pragma once

#include "Postwerk/email/page/PageActions.h"
#include "tests/Postwerk/reading/Pane.h"
#include "tests/Postwerk/support/StoreAccount.h"

// An account whose mails are put straight into its store, so that they can hold what no cleaned mail does.
class StoredMailTest : public testing::Test {
protected:
    StoredMailTest();
    ~StoredMailTest() override;

    // A body with the wrapper that cleaned HTML has.
    static std::string Html(const std::string& html) {
        return "<div class=\"zorvan-mail\">" + html + "</div>";
    }

    // Each gives the id of a mail that has been read.
    int Add(const std::string& text, const std::string& subject = "Subject");
    int AddAnswer(int toMailId, const std::string& text, const std::string& from = "ben@example.org",
                  int flags = 1);
    void SetReferences(int mailId, int answeredId = 0); // as an answer has; 0: to a mail that isn't here
    std::vector<int> AddConversation(int count);        // oldest first, with the texts "mail 1", "mail 2"...
    // Gives the part's key. Without bytes it has not been downloaded.
    std::string AddPart(int mailId, const std::string& name, const std::string& bytes, bool isInline = false);
    // Of Dan, with Ben and Cleo, in a year to come. An invitation among the parts is that to "meeting-1".
    // What is published, not requested, is the person's own appointment.
    void AddMeeting(const std::string& id, const std::string& method = "REQUEST");
    void SetText(int mailId, const std::string& text);
    void SetRecipients(int mailId, const std::vector<std::string>& to,
                       const std::vector<std::string>& cc = {}, const std::vector<std::string>& bcc = {});
    int GroupOf(int mailId) const;

    StoreAccount account;
    const int inbox = account.AddFolder("INBOX", 1);
    Varnu::UI::page_actions_t& actions = Varnu::UI::CPageActions::Table(); // put back after the test

private:
    const Varnu::UI::page_actions_t m_wired = actions;
    int m_lastPart = 1;
};

// 40 by 30 pixels.
std::string Picture();
