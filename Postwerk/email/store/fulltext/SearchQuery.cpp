#include "Postwerk/email/store/fulltext/SearchQuery.h"

#include "Postwerk/email/store/fulltext/WithoutAccents.h"
#include "Postwerk/email/store/query/Queries.h"

#include <boost/algorithm/string/join.hpp>

#include <set>

namespace Varnu::PluginNS {

using namespace EMailNS;

namespace {

struct token_row_t {
    void TableMetaInfo(ZQ::ORM::IColumnVisitor& visitor) {
        using ZQ::ORM::OrmFieldT;
        visitor& OrmFieldT("token", token) & OrmFieldT("start", start) & OrmFieldT("end", end);
    }

    std::string token;
    int start = 0;
    int end = 0;
};

// The table's own name stands for all of its columns.
const struct {
    const char* key;
    std::vector<std::string> columns;
} kFields[] = {
    {"keyword", {"emailSearchBean_t"}}, {"from", {"fromMail", "fromName"}}, {"subject", {"subject"}},
    {"to", {"toMail", "ccMail"}},       {"attachment", {"attList"}},
};

// The words of a text as terms of a match expression, split as the indexed texts were. Words that only
// punctuation divides, as in a mail address, must follow one another. The last one may be incomplete.
std::vector<std::string> TermsOf(ZQ::ORM::CDatabase& index, const std::string& text) {
    std::vector<std::string> terms;
    int previousEnd = 0;
    for (const auto& word :
         Records<token_row_t>(index, "select * from temp.searchWords where input={text}", text)) {
        const std::string_view gap = std::string_view(text).substr(previousEnd, word->start - previousEnd);
        const bool joins =
            !gap.empty() && std::ranges::all_of(gap, [](char c) { return c > ' ' && c < 0x7F; });
        if (joins && !terms.empty())
            terms.back() += " " + word->token;
        else
            terms.push_back(word->token);
        previousEnd = word->end;
    }
    for (std::string& term : terms)
        term = '"' + term + "*\"";
    return terms;
}

// And and or are left to SQL: how they bind within a match expression depends on how SQLite was built.
class CHitConditions {
public:
    // In any of these columns.
    void Require(const std::string& expression, const std::vector<std::string>& columns) {
        std::vector<std::string> matches;
        const std::string plain = WithoutAccents(expression); // as in "REUNION", and for "réunion" as well
        for (const std::string& column : columns)
            for (const std::string& form : std::set{expression, plain}) {
                matches.push_back("select docid from emailSearchBean_t where " + column + " match {" +
                                  NameOf(m_expressions.size()) + "}");
                m_expressions.push_back(form);
            }
        m_conditions.push_back("(" + boost::join(matches, " union ") + ")");
    }

    std::vector<std::string> Run(ZQ::ORM::CDatabase& index, int limit) const {
        if (m_conditions.empty())
            return {};
        const auto query = index.PrepareQuery<valueBean_t<std::string>>();
        std::string sql =
            "select id value from " + m_conditions[0] + " cross join emailSearchOrder_t on id=docid";
        for (std::size_t i = 1; i < m_conditions.size(); ++i)
            sql += " and +id in " + m_conditions[i];
        query->SimpleSet(sql + " order by priority desc limit " + std::to_string(limit));
        for (std::size_t i = 0; i < m_expressions.size(); ++i)
            query->Bind(NameOf(i), m_expressions[i]);
        std::vector<std::string> ids;
        for (const auto& row : BindAndQuery(*query, ""))
            ids.push_back(row->value);
        return ids;
    }

private:
    static std::string NameOf(std::size_t expression) { return "match" + std::to_string(expression); }

    std::vector<std::string> m_conditions; // each a query for its hits
    std::vector<std::string> m_expressions;
};

} // namespace

std::vector<std::string> SearchIndex(ZQ::ORM::CDatabase& index,
                                     const CEMailFullTextSearchDatabase::conditions_t& conditions,
                                     int limit) {
    CHitConditions hits;
    for (const auto& [key, columns] : kFields) {
        const auto condition = conditions.find(key);
        if (condition == conditions.end())
            continue;
        std::vector<std::string> terms = TermsOf(index, condition->second);
        if (columns.size() == 1 && !terms.empty()) // the index itself joins these faster
            terms = {boost::join(terms, " ")};
        for (const std::string& term : terms)
            hits.Require(term, columns);
    }
    return hits.Run(index, limit);
}

} // namespace Varnu::PluginNS
