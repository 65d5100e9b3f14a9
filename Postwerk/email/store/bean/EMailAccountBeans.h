#pragma once

#include "Postwerk/email/store/bean/BeanFwd.h"

// Two tables that every mail database has, though the program keeps nothing in them.
namespace Varnu::PluginNS::EMailNS {

class CEMailAccountBean {
public:
    static const char* GetClassName() { return "emailAccountBean_t"; }
    void TableMetaInfo(ZQ::ORM::IColumnVisitor& visitor);

    std::string m_email;
    int m_userId = 0;
    int m_expiry = 0;
    int m_isPrimary = 0;
};

class CEMailPlanBean {
public:
    static const char* GetClassName() { return "emailPlanBean_t"; }
    void TableMetaInfo(ZQ::ORM::IColumnVisitor& visitor);

    unsigned int m_emailid = 0;
    int m_from = 0;
    int m_to = 0;
    int m_createdate = 0;
};

} // namespace Varnu::PluginNS::EMailNS
