#include "Postwerk/email/store/fulltext/SearchQuery.h"

#include "DllUIWrapper/helper/format/NameText.h"
#include "DllUIWrapper/helper/format/StringFormatUtils.h"
#include "DllUIWrapper/helper/format/WithoutAccents.h"
#include "Postwerk/email/store/query/Queries.h"

#include <cctype>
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
    std::vector<std::string> addressColumns;
} kFields[] = {
    {"keyword", {"emailSearchBean_t"}, {"emailSearchBean_t"}},
    {"from", {"fromMail", "fromName"}, {"fromMail"}},
    {"subject", {"subject"}, {}},
    {"to", {"toMail", "ccMail"}, {"toMail", "ccMail"}},
    {"attachment", {"attList"}, {}},
};

struct term_t {
    std::string expression;
    std::string typed;
};

// The words of a text as terms of a match expression, split as the indexed texts were. Words that only
// punctuation divides, as in a mail address, must follow one another. The last one may be incomplete.
std::vector<term_t> TermsOf(ZQ::ORM::CDatabase& index, const std::string& text) {
    std::vector<term_t> terms;
    int start = 0, previousEnd = 0;
    for (const auto& word :
         Records<token_row_t>(index, "select * from temp.searchWords where input={text}", text)) {
        const std::string_view gap = std::string_view(text).substr(previousEnd, word->start - previousEnd);
        const bool joins =
            !gap.empty() && std::ranges::all_of(gap, [](char c) { return c > ' ' && c < 0x7F; });
        if (joins && !terms.empty()) {
            terms.back().expression += " " + word->token;
        } else {
            terms.push_back({word->token, {}});
            start = word->start;
        }
        previousEnd = word->end;
        terms.back().typed = text.substr(start, previousEnd - start);
    }
    for (term_t& term : terms)
        term.expression = '"' + term.expression + "*\"";
    return terms;
}

// A letter stands before it. In East Asia, names are written without blanks.
bool IsWithinWord(const std::string& text, std::size_t place) {
    if (place == 0)
        return false;
    const auto first = static_cast<unsigned char>(text[StringFormatUtils::FindCharacter(text, place - 1)]);
    return std::isalnum(first) || (first >= 0xC3 && first < 0xE2);
}

bool BeginsWordOf(const std::string& name, const std::string& typed) {
    const std::string small = WithoutAccents(SmallName(name)), word = WithoutAccents(SmallName(typed));
    for (auto found = small.find(word); found != small.npos; found = small.find(word, found + 1))
        if (!IsWithinWord(small, found))
            return true;
    return false;
}

// As one term each.
std::vector<std::string> AddressesOf(ZQ::ORM::CDatabase& index, const std::string& typed,
                                     const CEMailFullTextSearchDatabase::names_t& names) {
    constexpr std::size_t kMost = 50; // each is a search of its own
    std::vector<std::string> addresses;
    for (const auto& [name, address] : names)
        if (addresses.size() < kMost && BeginsWordOf(name, typed))
            for (const term_t& term : TermsOf(index, address))
                addresses.push_back(term.expression);
    return addresses;
}

// And and or are left to SQL: how they bind within a match expression depends on how SQLite was built.
class CHitConditions {
public:
    // Begins the next condition, which is met by any of its matches.
    void Begin() { m_conditions.emplace_back(); }
    // In any of these columns.
    void Accept(const std::string& expression, const std::vector<std::string>& columns) {
        const std::string plain = WithoutAccents(expression); // as in "REUNION", and for "réunion" as well
        for (const std::string& column : columns)
            for (const std::string& form : std::set{expression, plain}) {
                m_conditions.back() += (m_conditions.back().empty() ? "" : " union ") +
                                       ("select docid from emailSearchBean_t where " + column) + " match {" +
                                       NameOf(m_expressions.size()) + "}";
                m_expressions.push_back(form);
            }
    }

    std::vector<std::string> Run(ZQ::ORM::CDatabase& index, int limit) const {
        if (m_conditions.empty())
            return {};
        const auto query = index.PrepareQuery<valueBean_t<std::string>>();
        std::string sql =
            "select id value from (" + m_conditions[0] + ") cross join emailSearchOrder_t on id=docid";
        for (std::size_t i = 1; i < m_conditions.size(); ++i)
            sql += " and +id in (" + m_conditions[i] + ")";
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
                                     const CEMailFullTextSearchDatabase::names_t& names, int limit) {
    CHitConditions hits;
    for (const auto& [key, columns, addressColumns] : kFields) {
        const auto condition = conditions.find(key);
        if (condition == conditions.end())
            continue;
        std::string together; // the index itself joins these faster
        for (const term_t& term : TermsOf(index, condition->second)) {
            const auto addresses =
                addressColumns.empty() ? std::vector<std::string>() : AddressesOf(index, term.typed, names);
            if (columns.size() == 1 && addresses.empty()) {
                together += (together.empty() ? "" : " ") + term.expression;
                continue;
            }
            hits.Begin();
            hits.Accept(term.expression, columns);
            for (const std::string& address : addresses)
                hits.Accept(address, addressColumns);
        }
        if (!together.empty()) {
            hits.Begin();
            hits.Accept(together, columns);
        }
    }
    return hits.Run(index, limit);
}

} // namespace Varnu::PluginNS
