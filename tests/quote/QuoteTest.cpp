/*
 * Checks how ProcessMail finds the earlier mail that a mail quotes, marks it with data-quoted so
 * that it can be folded, and leaves it out of the summary but not out of the plain text. Some
 * tests look at what is recognized, others at which nodes get the mark and where the frame around
 * the quote stands. Many cases hold nearly the same text as a case with the opposite result, so a
 * looser or stricter rule in the cleaner tends to show up in another test. Expected bodies are
 * compared after the frame, its style or the marks are taken out, which keeps them short.
 */
#include "platform/quote/CleanMail.h"

#include <boost/algorithm/string/erase.hpp>
#include <boost/algorithm/string/replace.hpp>
#include <gmock/gmock.h>

using Quote::ProcessMail;
using testing::HasSubstr;
using testing::Not;

namespace {

// The box takes in its own floats and margins, cuts off what sticks out above or below, and has
// its own stacking order, so a z-index inside can't lift anything over the rest of the page. The
// leading space belongs to it, so that removing it leaves a clean tag.
const std::string kPlaceOfQuote = " style=\"display:flow-root;overflow:visible clip;isolation:isolate\"";
// Opens two boxes, so each frame ends with two </div>. It must stand below kPlaceOfQuote, as
// constants in a file are set up in the order they are written.
const std::string kFrame =
    "<div" + kPlaceOfQuote + "><div class=\"zorvan-mail-quote\" style=\"display:flow-root\">";
// The signs around the address are escaped, so the same text serves as input and as expected
// output.
const std::string kIntroduction = "On 5 March 2024, Ann &lt;ann@example.org&gt; wrote:";

// A quote is known by the element or class a mail program gives it, by a line of introduction
// above a blockquote, by a separator line, or by a block of header fields in one of many
// languages. The last case puts a cleaned mail into a new one, so the cleaner must cope with its
// own output.
TEST(Quote, IsFoldedAndLeftOutOfTheSummary) {
    // The type is spelled out because the list mixes plain literals with strings, from which the
    // compiler can't deduce one.
    for (const std::string& quote : std::initializer_list<std::string>{
             "<blockquote type=cite>earlier</blockquote><br>",
             "<blockquote type=cite>Ann wrote:</blockquote><blockquote type=cite>earlier</blockquote>",
             "<div class=gmail_quote><div>Ann wrote:</div><blockquote "
             "class=gmail_quote>earlier</blockquote></div>",
             "<div class=gmail_quote>earlier</div>",
             "<div class=yahoo_quoted><div>Ann "
             "wrote:</div><div>earlier<blockquote>older</blockquote></div></div>",
             "<div class=moz-cite-prefix>Ann schrieb:<br></div><blockquote>earlier</blockquote>",
             "<hr><div id=divRplyFwdMsg>De : Ann</div><div>earlier</div>",
             "<p>" + kIntroduction + "</p><blockquote>earlier</blockquote>",
             "<p>在 2024年3月5日，安 写道：</p><blockquote>earlier</blockquote>",
             "<div>---- On Tue, 5 Mar 2024 10:12 <b>Ann</b> wrote "
             "----<br></div><br><blockquote>earlier</blockquote>",
             "<hr><blockquote><b>From: </b>Ann<br><b>To: </b>Bob<br><b>Sent: </b>5 March 2024 "
             "10:12</blockquote><blockquote>earlier</blockquote>",
             "<br>-----Original Message-----<br>earlier",
             "<div>------------------&nbsp;原始邮件&nbsp;------------------</div><div>earlier</div>",
             "<p><b>From:</b> Ann<br><b>Sent:</b> 5 March 2024 10:12<br><b>To:</b> Bob</p><p>earlier</p>",
             "<p>Von: ann@example.org<br>An: Bob<br>Betreff: Plan</p><p>earlier</p>",
             "<p>De&nbsp;: Ann<br>Envoyé&nbsp;: 5 mars 2024 10:12<br>À&nbsp;: Bob<br>Objet : Plan</p>earlier",
             "<p><b>Från:</b> Ann<br>Skickat: 5 mars 2024 10:12<br>Till: Bob<br>Ämne: Plan</p>earlier",
             "<p>От: Ann<br>Отправлено: 5 марта 2024 10:12<br>Кому: Bob<br>Тема: Plan</p>earlier",
             "<blockquote>&gt; Message du 05/03/24 10:12<br>&gt; De : Ann<br>&gt; A : "
             "Bob<br>earlier</blockquote>",
             "<p><b>差出人:</b> Ann<br>送信日時: 2024年3月5日 10:12<br>宛先: Bob<br>件名: Plan</p>earlier",
             "<p>보낸 사람: Ann<br>보낸 날짜: 2024년 3월 5일 10:12<br>받는 사람: Bob<br>제목: "
             "Plan</p>earlier",
             "<p>寄件者: Ann<br>寄件日期: 2024年3月5日 10:12<br>收件者: Bob<br>主旨: Plan</p>earlier",
             "<p>Lähettäjä: Ann<br>Lähetetty: 5.3.2024 10.12<br>Vastaanottaja: Bob<br>Aihe: Plan</p>earlier",
             "<p>De la: Ann<br>Trimis: 5 martie 2024 10:12<br>Către: Bob<br>Subiect: Plan</p>earlier",
             "<p>מאת: Ann<br>נשלח: יום שלישי 05 מרץ 2024 10:12<br>אל: Bob<br>נושא: Plan</p>earlier",
             "<p>من: Ann<br>تم الإرسال: 05 مارس 2024 10:12<br>إلى: Bob<br>الموضوع: Plan</p>earlier",
             "<p>จาก: Ann<br>ส่ง: 5 มีนาคม 2024 10:12<br>ถึง: Bob<br>เรื่อง: Plan</p>earlier",
             "<div class=gmail_quote>\u202Bבתאריך יום ג׳, 5 במרץ 2024 מאת Ann:\u202C<blockquote "
             "class=gmail_quote>earlier</blockquote></div>",
             "<blockquote>Вторник, 5 марта 2024, 10:12 +03:00 от Ann &lt;ann@example.org&gt;:<br>"
             "earlier</blockquote>",
             "<p><b>De:</b> ann@example.org<br>Enviada: Terça-feira<br>Para: Bob<br>Assunto: Plan</p>earlier",
             "<div>发件人：ann@example.org</div><div>收件人：博</div><div>主　题：计划</div>earlier",
             // Webmail puts the time or the subject first.
             "<p>Gesendet: 5. März 2024 um 10:12 Uhr<br>Von: Ann<br>An: Bob<br>Betreff: Plan</p>earlier",
             "<br>-----Original-Nachricht-----<br>Betreff: Plan<br>Von: Ann<br>An: Bob<br>earlier",
             // As our own editor writes it.
             "<div><br></div><div><div>" + kIntroduction + "</div><blockquote type=\"cite\">" +
                 ProcessMail("<p>earlier", 3).body + "</blockquote></div>",
         }) {
        const auto mail = ProcessMail("<div>My answer" + quote + "</div>", 7);
        EXPECT_EQ(mail.summary, "My answer") << quote;
        EXPECT_THAT(mail.plainText, HasSubstr("earlier")) << quote;
        // The answer must come before the first mark and the mark before the quote. Without a
        // mark, find returns npos, the largest value, and the second comparison fails.
        EXPECT_LT(mail.body.find("My answer"), mail.body.find("data-quoted")) << mail.body;
        EXPECT_LT(mail.body.find("data-quoted"), mail.body.find("earlier")) << mail.body;
    }
}

TEST(Quote, OnlyItsTopNodesAreMarked) {
    // A text can't bear an attribute, so the separator line gets a span for its mark. The <b> gets
    // none, as the paragraph around it is marked already. The quote goes on behind the <div>, so
    // the paragraph there needs its own mark.
    const std::string html = "<div>Yes<hr>-----Original Message-----<p><b>a</b></p></div><p>b</p>";
    // There are two frames, one inside the <div> and one behind it, since a frame can't reach
    // across its end. Each closes right before another </div>, so cutting three end tags to one
    // removes what the frames have added.
    EXPECT_THAT(boost::replace_all_copy(boost::replace_all_copy(ProcessMail(html, 7).body, kFrame, ""),
                                        "</div></div></div>", "</div>"),
                HasSubstr("<div>Yes<hr data-quoted><span data-quoted>-----Original Message-----</span>"
                          "<p data-quoted><b>a</b></p></div><p data-quoted>b</p>"));
}

// A line's end can't be hidden as other nodes are, and one that isn't displayed would fetch its picture only
// when the quote is opened.
TEST(Quote, EndsItsLinesWithinWhatHidesThem) {
    // The first <br> ends the separator line and bears the mark itself. The second is an empty
    // line within the quote and stands in a marked span of its own.
    const std::string body = ProcessMail("<div>Yes<br>-----Original Message-----<br><br>a</div>", 7).body;
    EXPECT_THAT(boost::replace_all_copy(body, kFrame, ""),
                HasSubstr("</span><br data-quoted><span data-quoted><br></span><span data-quoted>"));
}

// Often no element holds it. Nothing in it may lie over what others have written, nor over its header.
TEST(Quote, AFrameHoldsWhatStandsBelowAHeader) {
    // Ends one frame. The </div> that comes last in each expected text closes the box of the whole
    // mail.
    const std::string end = "</div></div>";
    // The header lines stay above the frame, which begins with the first thing below them. In the
    // first case the fields up to the subject are header, while the "Cc:" in its own paragraph
    // already falls into the frame. Where the quote leaves an element, the frame ends and a new
    // one starts outside.
    for (const auto& [html, body] : std::initializer_list<std::pair<std::string, std::string>>{
             {"<div>Yes<br>-----Original Message-----<br>From: Ann<br>Subject: Plan<p>Cc: "
              "a</p></div>\n<p>b</p>\n",
              "Subject: Plan" + kFrame + "<p>Cc: a</p>" + end + "</div>\n" + kFrame + "<p>b</p>\n" + end +
                  "</div>"},
             {"--- Forwarded message ---<br>Subject: <b>Plan</b> <br>To: Bob",
              "Subject: <b>Plan</b> <br>" + kFrame + "To: Bob" + end + "</div>"},
             {"--- Forwarded message ---<div></div><p>a</p>",
              "--- Forwarded message ---" + kFrame + "<div></div><p>a</p>" + end + "</div>"},
             {"<blockquote><p>-----Original Message-----</p>a</blockquote><p>b</p>",
              "-----Original Message-----</p>" + kFrame + "a" + end + "</blockquote><p>b</p></div>"},
             // Where a parser would take it apart, there is none.
             {"<p>Yes<br>-----Original Message-----<br>a</p>", "-----Original Message-----<br>a</p></div>"},
             {"<table><tr><td>-----Original Message-----</td></tr><tr><td>a</td></tr></table>",
              "-----Original Message-----</td></tr><tr><td>a</td></tr></tbody></table></div>"},
         }) {
        std::string marked = ProcessMail(html, 7).body;
        // With the marks gone, the cases tell where a frame stands and nothing about folding, so
        // forwarded mails fit in as well. A case with a span of its own would lose it here.
        for (const char* mark : {" data-quoted", "<span>", "</span>"})
            boost::erase_all(marked, mark);
        // In the last two cases the text follows the separator without a frame. A <div> would
        // close the open <p>, and between table rows a parser would move it out in front of the
        // table.
        EXPECT_THAT(marked, testing::EndsWith(body));
    }
}

// Mailing lists write there, and some programs put the signature there.
TEST(Quote, WhatStandsBelowItUnderARuleStaysInSight) {
    // Leaves two <div> open, which each case closes where it needs to: before the signature, or
    // after it.
    const std::string answer =
        "<div>Yes<div><p>" + kIntroduction + "</p><blockquote type=cite>earlier</blockquote>";
    // Includes the end of the inner <div>, which bears the mark for all it holds. When the
    // signature stands inside that <div>, as in the fifth case, the mark has to move down to the
    // paragraph and the blockquote, or the signature would be folded too.
    const std::string quote = "<div>Yes<div data-quoted><p>" + kIntroduction +
                              "</p><blockquote type=\"cite\">earlier</blockquote></div>";
    // A parser drops a newline right after <pre>, so the one added in the first expected text
    // changes nothing. A line of underscores, an <hr>, a table with a top border and "-- " all
    // count as a rule.
    const std::pair<std::string, std::string> cases[] = {
        {answer + "</div><br><pre>-- \nBen</pre></div>",
         quote + "<br data-quoted><pre>\n-- \nBen</pre></div>"},
        {answer + "</div></div><div>____________________<br>list@example.org</div>",
         quote + "</div><div>____________________<br>list@example.org</div>"},
        {answer + "</div><hr>list@example.org</div>", quote + "<hr>list@example.org</div>"},
        {answer + "</div></div><div><br><table style=\"border-top: 1px solid\"><tr><td><img src=cid:a>Clean",
         quote + "</div><div><br><table style=\"border-top:1px solid\">"},
        {answer + "-- <br>Ben</div></div>",
         "<div>Yes<div><p data-quoted>" + kIntroduction +
             "</p><blockquote type=\"cite\" data-quoted>earlier</blockquote>-- <br>Ben</div></div>"},
        {"Yes<blockquote type=cite>" + kIntroduction +
             "</blockquote><blockquote type=cite>earlier</blockquote>-- "
             "<br>Ben",
         "Yes<blockquote type=\"cite\" data-quoted>" + kIntroduction +
             "</blockquote><blockquote type=\"cite\" data-quoted>earlier</blockquote>-- <br>Ben"},
    };
    for (const auto& [html, body] : cases) {
        const auto mail = ProcessMail(html, 7);
        // Taking out the style alone is enough here: no extra boxes are expected where elements of
        // the mail already hold the quote.
        EXPECT_THAT(boost::replace_all_copy(mail.body, kPlaceOfQuote, ""), HasSubstr(body));
        // What stands below the rule stays in sight but doesn't get into the summary.
        EXPECT_EQ(mail.summary, "Yes");
    }
}

TEST(Quote, InDoubtNothingIsFolded) {
    // Three doubts recur: someone may have answered below the quote, the mail may be nothing but a
    // forwarded one, or lines may look like a header by chance. The invoice has sender, receiver,
    // date and subject, but neither an address nor a time of day. Small differences count: "--"
    // without its space starts no signature, so what follows is taken for an answer.
    for (const std::string& html : std::initializer_list<std::string>{
             kIntroduction + "<blockquote type=cite>question</blockquote>answer",
             "Hi<blockquote type=cite>question</blockquote><img src=cid:answer>",
             "Hi<blockquote type=cite>question</blockquote>--<br>answer",
             "Hi<p>" + kIntroduction + "</p><blockquote type=cite>question<hr></blockquote>answer",
             "Hi<p>" + kIntroduction + "</p><blockquote type=cite>question</blockquote>answer<br>-- <br>Ben",
             "Hi<div class=gmail_quote>Ann wrote:<blockquote "
             "class=gmail_quote>question</blockquote>answer</div>",
             "Hi<blockquote type=cite>-----Original Message-----<br>question</blockquote>answer",
             "<br>---------- Forwarded message ----------<br>From: Ann<br>To: Bob<br>Subject: Plan<br>text",
             "Bob<br>---------- Forwarded message ----------<br>From: Ann<br>Date: 3 May<br><br>text",
             "Hi<div class=gmail_quote>---------- Forwarded message ---------<br>From: Ann<br>To: Bob<br>"
             "Subject: Plan<br>text</div>",
             kIntroduction + "<blockquote type=cite>all there is</blockquote>",
             "As the poet said in 1799:<blockquote>a verse</blockquote>",
             "Bob<p>---- Forwarded message from ann@example.org ----</p><blockquote>text</blockquote>",
             "Your ticket<br>From: Berlin<br>To: Paris<br>Date: 3 May<br>Seat 12",
             "Your lesson<br>Temat: Angielski<br>Data: 12.05.2024<br>Od: 10:00<br>Do: 11:30<br>Page 9",
             "Your invoice<br>Von: Anns Shop<br>An: Bob<br>Datum: 12.05.2024<br>Betreff: Chairs<br>90 euro",
             "Your room<br>Fra: 12.05.2024 10:00<br>Til: 12.05.2024 12:00<br>Emne: Budget<br>Floor 3",
             "Bob<br>----- Messaggio inoltrato -----<br>Da: Ann<br>A: Bob<br>Inviato: 5/3/2024 10:12<br>text",
             "Hi<br>Come on 12.05.2024:<blockquote style=\"border:none;padding:0\">at ten</blockquote>",
             "Hi<br>Come on 12.05.2024:<blockquote>at ten</blockquote>-- <br>Ben",
             "<pre>answer\n-----Original Message-----\nearlier</pre>",
         }) {
        const auto mail = ProcessMail(html, 7);
        EXPECT_THAT(mail.body, Not(HasSubstr("data-quoted"))) << html;
        // The summary must be the whole plain text with its lines joined, so nothing was left out
        // unmarked.
        EXPECT_EQ(mail.summary, boost::replace_all_copy(mail.plainText, "\n", " "));
    }
}

// The writer may have copied a mail or a verse from a page, and goes on below it.
TEST(Quote, OfOurOwnLettersOnlyWhatIsMarkedIsFolded) {
    for (const std::string& pasted : std::initializer_list<std::string>{
             "<p>From: ann@example.org</p><p>Date: 12.03.2026 10:12</p><p>Subject: Rent</p>",
             "<p>-----Original Message-----</p>",
             "<p>As of 12.03.2026:</p><blockquote>",
         }) {
        // The class tells that the letter is our own. Its <div> stays open, so whatever a test
        // appends lands inside the letter.
        const std::string letter = "<div class=\"zrv-letter\">Hello" + pasted + "the guide<p>I move out.</p>";
        const std::string quote = "<div><div>" + kIntroduction + "</div><blockquote type=cite>earlier";
        EXPECT_THAT(ProcessMail(letter, 7).body, Not(HasSubstr("data-quoted"))) << pasted;
        // The end tag closes the blockquote that the third pasted text leaves open. For the other
        // two it matches nothing, and a parser ignores it. Of what follows, the blockquote with
        // type=cite is folded, while the pasted lines stay in the summary.
        EXPECT_THAT(ProcessMail(letter + "</blockquote>" + quote, 7).summary,
                    testing::EndsWith("I move out."));
        // Where others pass it on, it is a quote like any other.
        const std::string header = "<p>From: ann@example.org<br>Sent: 12.03.2026 10:12<br>Subject: Rent</p>";
        // Here "Yes" stands before the letter, so the class no longer protects it: the header or
        // the blockquote above it makes the whole letter a quote.
        EXPECT_EQ(ProcessMail("Yes" + header + letter, 7).summary, "Yes");
        EXPECT_EQ(ProcessMail("Yes<blockquote type=cite>" + letter, 7).summary, "Yes");
    }
    // Below a line that announces a forwarded mail, even a blockquote with type=cite stays open,
    // as it belongs to what is being passed on.
    const std::string forward =
        "<div class=\"zrv-letter\">Hello<p>---------- Forwarded message ----------</p>"
        "text<blockquote type=cite>older";
    EXPECT_THAT(ProcessMail(forward, 7).body, Not(HasSubstr("data-quoted")));
}

TEST(Quote, AnswersBetweenTheLinesStayInSight) {
    const auto mail = ProcessMail("<blockquote type=cite>first?</blockquote>yes<blockquote type=cite>second?"
                                  "</blockquote>no<blockquote type=cite>regards</blockquote>",
                                  7);
    // The first two quotes have an answer below them and are needed to understand it, so they stay
    // in the summary. The third has nothing below it and is left out.
    EXPECT_EQ(mail.summary, "first? yes second? no");
    // The first mark comes after the last answer, so neither of the quotes above it is folded.
    EXPECT_GT(mail.body.find("data-quoted"), mail.body.find(">no<"));
}

} // namespace
