#pragma once

#include "OrmLib/orm/TableMetaInfo.h"

#include <type_traits>

namespace ZQ::ORM {

template <class X, class... Types>
inline constexpr bool IsOneOf = (std::is_same_v<X, Types> || ...);

// One column of a bean: its name, the member that holds it, and what the schema says of it.
template <class X>
struct OrmFieldT {
    static_assert(IsOneOf<X, int, unsigned int, unsigned long long, std::string, std::vector<unsigned char>>,
                  "A column is an int, an unsigned int, an unsigned long long, a std::string or a "
                  "std::vector<unsigned char>.");

    // A size makes a text VARCHAR(size).
    OrmFieldT(std::string_view name, X& value, int flags = 0, int size = 0)
        : name(name)
        , value(&value)
        , flags(flags)
        , size(size) {}

    // A column that refers to the row of another table.
    OrmFieldT(std::string_view name, X& value, int size, std::string_view referencedTable,
              std::string_view referencedColumn, int relationFlags)
        : name(name)
        , value(&value)
        , flags(kForeignKey)
        , size(size)
        , hasRelation(true)
        , referencedTable(referencedTable)
        , referencedColumn(referencedColumn)
        , relationFlags(relationFlags) {
        static_assert(IsOneOf<X, int, std::string>,
                      "A column that refers to another table is an int or a std::string.");
    }

    std::string_view name;
    X* value;
    int flags;
    int size;
    bool hasRelation = false;
    std::string_view referencedTable;
    std::string_view referencedColumn;
    int relationFlags = 0;
};

// To whom a bean shows its columns. This is all that a bean class tells of itself:
//
//     void CTagBean::TableMetaInfo(ZQ::ORM::IColumnVisitor& visitor) {
//         visitor & OrmFieldT("tagid", m_tagId, kPrimaryKey | kAutoIncrement) & OrmFieldT("m_title", m_title)
//             & OrmFieldT("groupid", m_groupId, 0, "emailGroupBean_t", "groupid", kDeleteCascade);
//     }
class IColumnVisitor {
public:
    virtual ~IColumnVisitor() = default;

    virtual IColumnVisitor& operator&(const OrmFieldT<int>& field) = 0;
    virtual IColumnVisitor& operator&(const OrmFieldT<unsigned int>& field) = 0;
    virtual IColumnVisitor& operator&(const OrmFieldT<unsigned long long>& field) = 0;
    virtual IColumnVisitor& operator&(const OrmFieldT<std::string>& field) = 0;
    virtual IColumnVisitor& operator&(const OrmFieldT<std::vector<unsigned char>>& field) = 0;
};

template <class T>
void VisitColumns(T& bean, IColumnVisitor& visitor) {
    static_assert(
        requires { bean.TableMetaInfo(visitor); },
        "A bean shows its columns in a public void TableMetaInfo(ZQ::ORM::IColumnVisitor&).");
    bean.TableMetaInfo(visitor);
}

} // namespace ZQ::ORM
