#include "platform/viewkit/exchange/ForeignDrag.h"

#include "platform/viewkit/app/Registry.h"

#include <QAbstractNativeEventFilter>
#include <QDropEvent>
#include <QGuiApplication>

#if QT_CONFIG(xcb)
#include <xcb/xcb.h>
#endif

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <string_view>

namespace Viewkit {
namespace {

bool s_offersFiles = true; // the last drag that came from another program

#if QT_CONFIG(xcb)
// Qt also takes the link for a file that a browser gives along with words or a picture, and a web page may
// have chosen that one. What is really offered only the first message of the drag tells.
class Offers : public QAbstractNativeEventFilter {
public:
    explicit Offers(xcb_connection_t* server) : m_server(server) {}

    bool nativeEventFilter(const QByteArray&, void* event, qintptr*) override {
        const auto& message = *static_cast<const xcb_client_message_event_t*>(event);
        if ((message.response_type & 0x7f) == XCB_CLIENT_MESSAGE && message.type == m_enter)
            s_offersFiles = Has(message.data.data32);
        return false;
    }

private:
    template <class Reply>
    static std::unique_ptr<Reply, decltype(&std::free)> Held(Reply* reply) {
        return {reply, &std::free};
    }

    xcb_atom_t Find(std::string_view name) const {
        const auto reply = Held(xcb_intern_atom_reply(
            m_server, xcb_intern_atom(m_server, false, name.size(), name.data()), nullptr));
        return reply ? reply->atom : xcb_atom_t(XCB_ATOM_NONE);
    }

    // The message has room for three types. If there are more, the window that it names holds them.
    bool Has(const std::uint32_t* enter) const {
        constexpr std::uint32_t kMost = 1000;
        if (!(enter[1] & 1))
            return std::find(enter + 2, enter + 5, m_files) != enter + 5;
        const auto list = Held(xcb_get_property_reply(
            m_server, xcb_get_property(m_server, false, enter[0], m_list, XCB_ATOM_ATOM, 0, kMost), nullptr));
        const auto* const types =
            list ? static_cast<xcb_atom_t*>(xcb_get_property_value(list.get())) : nullptr;
        const auto* const end =
            types + (list ? xcb_get_property_value_length(list.get()) / sizeof *types : 0);
        return std::find(types, end, m_files) != end;
    }

    xcb_connection_t* const m_server;
    const xcb_atom_t m_enter = Find("XdndEnter"), m_list = Find("XdndTypeList"),
                     m_files = Find("text/uri-list");
};

std::unique_ptr<Offers> s_offers;
const RunsIn begin(Phase::WithQt, [] {
    const auto* const display = qApp->nativeInterface<QNativeInterface::QX11Application>();
    if (display && display->connection()) // none when offscreen
        qApp->installNativeEventFilter((s_offers = std::make_unique<Offers>(display->connection())).get());
});
const RunsIn end(Phase::AtEnd, [] { s_offers.reset(); });
#endif

} // namespace

ReceivedData DataOf(const QDropEvent& drag) {
    return ReceivedData(drag.mimeData(), drag.source() || s_offersFiles);
}

} // namespace Viewkit
