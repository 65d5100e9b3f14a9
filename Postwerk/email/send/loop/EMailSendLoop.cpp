#include "Postwerk/email/send/loop/EMailSendLoop.h"

#include "DllUIWrapper/platform/UILoop.h"
#include "Postwerk/email/send/loop/EMailSendingOpInfo.h"

#include <boost/enable_shared_from_this.hpp>
#include <boost/make_shared.hpp>

#include <deque>

namespace Varnu::PluginNS {
namespace {

class CEMailSendLoop : public IEMailSendLoop, public boost::enable_shared_from_this<CEMailSendLoop> {
public:
    using IEMailSendLoop::IEMailSendLoop;

    void Stop() override { m_stopped = true; }
    void SendEMail(const draft_ptr& draft) override { __Enqueue(CreateOneEMailSendOp(GetContext(), draft)); }
    bool SendEMailList(const std::vector<draft_ptr>& drafts, const std::string& key) override {
        __Enqueue(CreateBatchEMailSendOp(GetContext(), drafts, key));
        return true;
    }
    bool IsSending(const std::string& key) override {
        return std::ranges::any_of(m_queue,
                                   [&](const auto& operation) { return operation->GetKey() == key; });
    }

private:
    using operation_ptr = boost::shared_ptr<IEMailSendingOpInfo>;

    void __Enqueue(const operation_ptr& operation) {
        operation->OnBeforeSending();
        m_queue.push_back(operation);
        if (m_queue.size() == 1)
            __Start();
    }

    void __Start() {
        if (m_stopped || m_queue.empty())
            return;
        m_queue.front()->Send([loop = weak_from_this(), operation = boost::weak_ptr(m_queue.front())] {
            UILoop::Post([loop, operation] {
                if (const auto self = loop.lock())
                    self->__OnDone(operation.lock());
            });
        });
    }

    void __OnDone(const operation_ptr& operation) {
        if (m_queue.empty() || m_queue.front() != operation)
            return;
        m_queue.pop_front();
        __Start();
    }

    bool m_stopped = false;
    std::deque<operation_ptr> m_queue; // the first is under way
};

} // namespace

boost::shared_ptr<IEMailSendLoop> IEMailSendLoop::CreateOne(const boost::shared_ptr<CEMailContext>& context) {
    return boost::make_shared<CEMailSendLoop>(context);
}

} // namespace Varnu::PluginNS
