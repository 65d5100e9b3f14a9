#pragma once

#include "DllUIWrapper/helper/BaseContextObject.h"

#include <boost/enable_shared_from_this.hpp>

#include <string>

namespace Varnu {

class CAddrBookAppResource;
class CApplicationResource;

namespace PluginNS {
class IContactGroupManager;
class IContactLabelManager;
class IContactPersonManager;
} // namespace PluginNS

// One account's address book. Its parts hold it and it holds them, until Stop. UI thread.
class CAddrBookContext : public boost::enable_shared_from_this<CAddrBookContext> {
public:
    // The account's own, which is opened by the first who asks and stopped when the account is deleted or the
    // program ends. Null for an account that is not running.
    static boost::shared_ptr<CAddrBookContext> Of(const boost::shared_ptr<CEMailContext>& context);

    explicit CAddrBookContext(const boost::shared_ptr<CEMailContext>& context) : m_context(context) {}

    void DoInit();
    void UpdateContext(const std::string& folder);
    void Stop();
    bool IsStopped() const { return m_stopped; }

    int GetContextId() const;
    void SetContextId(int id);
    // Null before DoInit. After Stop it stands for an empty book that stores nothing.
    boost::shared_ptr<CAddrBookAppResource> ABAppRes();
    boost::shared_ptr<CApplicationResource> AppRes() const;
    const boost::shared_ptr<CEMailContext>& BaseContext() const { return m_context; }

private:
    boost::shared_ptr<CAddrBookAppResource> m_appRes;
    std::string m_folder;
    const boost::shared_ptr<CEMailContext> m_context;
    bool m_stopped = false;
};

using ab_context_ptr = boost::shared_ptr<CAddrBookContext>;

// Base of everything that belongs to one address book: managers, persons, views, forms.
class CAddrBookContextObject : public CBaseContextObject {
public:
    CAddrBookContextObject() = default;
    explicit CAddrBookContextObject(const ab_context_ptr& context)
        : CBaseContextObject(context->BaseContext())
        , m_abContext(context) {}

    const ab_context_ptr& GetABContext() const { return m_abContext; }
    void SetABContext(const ab_context_ptr& context);

protected:
    // They need a context.
    boost::shared_ptr<PluginNS::IContactPersonManager> _Persons() const;
    boost::shared_ptr<PluginNS::IContactGroupManager> _Groups() const;
    boost::shared_ptr<PluginNS::IContactLabelManager> _Labels() const;

private:
    ab_context_ptr m_abContext;
};

} // namespace Varnu
