/*
 * Serves the conversations of one sender category page by page. GetList asks the store for thread
 * ids up to the current limit and has the group manager turn them into conversations. It also sets
 * the flag that HasMore reports and LoadMore obeys, so a larger page shows only after the next
 * GetList.
 */
#include "Postwerk/email/model/address/EMailContactGroupDataSource.h"

#include "Postwerk/email/model/ModelServices.h"
#include "Postwerk/email/model/mail/EMailGroupManager.h"
#include "Postwerk/email/store/EMailDatabaseReadManager.h"

#include <boost/make_shared.hpp>

namespace Varnu::PluginNS {

namespace {

constexpr int kPageSize = 30;

class CEMailContactGroupDataSource : public IEMailGroupDataSource, public CBaseContextObject {
public:
    CEMailContactGroupDataSource(const boost::shared_ptr<CEMailContext>& context, int contactGroupId)
        : CBaseContextObject(context)
        , m_contactGroupId(contactGroupId) {}

    email_group_list_t GetList() override {
        const CModelServices services(*this);
        // Grows from the start instead of moving a window: 30 ids at page 0, 60 at page 1.
        const int limit = (m_page + 1) * kPageSize;
        const std::vector<int> ids = services.Database()->GetContactGroupThreadList(m_contactGroupId, limit);
        // A full answer is taken to mean that more may follow. With exactly 30 conversations the
        // flag stays true until the next page returns 30 for a limit of 60.
        m_hasMore = std::ssize(ids) == limit;
        return services.Groups()->GetGroupListByIdList(id_set_t(ids.begin(), ids.end()));
    }

    bool HasMore() override { return m_hasMore; }

    void LoadMore() override {
        if (m_hasMore)
            ++m_page;
    }

    void ReadOn(std::optional<conversation_place_t>&, conversation_places_t& places) override {
        const auto store = CModelServices(*this).Database();
        // Passes -1 in place of the page limit, so the places don't depend on how far the list was
        // paged.
        const std::vector<int> ids = store->GetContactGroupThreadList(m_contactGroupId, -1);
        places = store->GetPlaces({ids.begin(), ids.end()});
    }

private:
    const int m_contactGroupId;
    int m_page = 0;
    bool m_hasMore = true;
};

} // namespace

boost::shared_ptr<IEMailGroupDataSource>
CreateEMailContactGroupDataSource(const boost::shared_ptr<CEMailContext>& context, int contactGroupId) {
    return boost::make_shared<CEMailContactGroupDataSource>(context, contactGroupId);
}

} // namespace Varnu::PluginNS
