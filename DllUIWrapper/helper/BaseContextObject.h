#pragma once

#include <boost/shared_ptr.hpp>

namespace Varnu {

class CEMailContext;

// Base of everything that belongs to one account: services, beans, forms, cells.
class CBaseContextObject {
public:
    CBaseContextObject() = default;
    explicit CBaseContextObject(const boost::shared_ptr<CEMailContext>& context) : m_context(context) {}
    virtual ~CBaseContextObject() = default;

    const boost::shared_ptr<CEMailContext>& GetContext() const { return m_context; }
    void SetContext(const boost::shared_ptr<CEMailContext>& context) {
        if (context == m_context)
            return;
        m_context = context;
        _OnContextChanged();
    }

protected:
    virtual void _OnContextChanged() {}

private:
    boost::shared_ptr<CEMailContext> m_context;
};

} // namespace Varnu
