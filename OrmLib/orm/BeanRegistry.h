#pragma once

#include "OrmLib/orm/ColumnVisitors.h"

#include <map>

namespace ZQ::ORM {

// What is wrong with a file, whichever statement runs on it.
enum class FileFailure { Damaged, Unwritable, Full };

// The part of a database object that its beans see: the tables of their classes, and who hears of changes.
class CBeanRegistry {
public:
    virtual ~CBeanRegistry() = default;

    // Called for beans of a class that has the hook of the same event (BeanHooks.h), before that. `bean` is
    // the bean's own address, where its first base with virtual functions lies, too.
    virtual void OnBeanLoad(const std::string& /*table*/, void* /*bean*/) {}
    virtual void OnBeanUpdated(const std::string& /*table*/, void* /*bean*/) {}
    virtual void OnBeanDeleting(const std::string& /*table*/, void* /*bean*/) {}
    virtual void OnBeanCreated(const std::string& /*table*/, void* /*bean*/) {}
    virtual void OnBeanBeforeUpdating(const std::string& /*table*/, void* /*bean*/) {}
    // Called each time that the file makes an operation fail, before the caller learns of it.
    virtual void OnFileFailure(FileFailure) {}

    template <class T>
    static std::string GetClassName() {
        static_assert(
            requires { T::GetClassName(); },
            "A bean of a table has a public static const char* GetClassName() with the table's name.");
        return T::GetClassName();
    }

    // Makes the bean class known. Its table is made by CreateModel of the database.
    template <class T>
    void RegisterBeanClass() {
        CTableMetaInfo table(GetClassName<T>());
        TableMetaInfoVisitor visitor(table);
        T bean;
        VisitColumns(bean, visitor);
        m_tables.insert_or_assign(table.GetTableName(), table);
    }

    // Throws when the class isn't registered here.
    template <class T>
    const CTableMetaInfo& GetTableInfo() const {
        return __GetTableInfo(GetClassName<T>());
    }

protected:
    std::map<std::string, CTableMetaInfo> m_tables; // by name

private:
    const CTableMetaInfo& __GetTableInfo(const std::string& name) const;
};

} // namespace ZQ::ORM
