/*
 * Shows a person in an image control in three steps: the letter, then the picture that is known
 * locally, then the answer of the lookup. The setters note the address and perhaps a name, and
 * Refresh goes through the steps; a notice that the avatar has changed starts it again. Both
 * pictures pass through UpdateAvatarInUI, which drops answers for a person who is no longer shown.
 */
#include "Postwerk/avatar/ui/EMailAvatarView.h"

#include "DllUIWrapper/controls/ImageView.h"
#include "DllUIWrapper/helper/AsciiText.h"
#include "DllUIWrapper/helper/BindWeak.h"
#include "Postwerk/avatar/GAvatarManager.h"
#include "Postwerk/avatar/LetterAvatar.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"
#include "Postwerk/notify/GlobalNotificationManager.h"

#include <boost/make_shared.hpp>

namespace Varnu::UI {
namespace {

class CEMailAvatarView : public boost::enable_shared_from_this<CEMailAvatarView>,
                         public IEMailAvatarViewAction {
public:
    void Attach(ZQ::UI::IUIObject* control) override { m_image.Attach(control); }
    void SetOnClickCallback(const boost::function<void()>& onClick) override { m_image.SetOnClick(onClick); }

    void SetEMail(const std::string& address) override { Show(address, std::nullopt); }
    void SetContact(const std::string& address, const std::string& name) override { Show(address, name); }

    // The address is forgotten: a row that is used again may get the same one back, and a late answer must
    // not cover the picture.
    void SetAvatarRes(const std::string& resourceName) override {
        m_address.reset();
        m_image.SetResourceDrawable(resourceName);
    }

    void SetContactGroup(const std::string& title) override {
        // A group has no address, so change notices and late answers for the person shown before
        // pass it by. The title serves as both name and fallback.
        m_address.reset();
        ShowLetter(LetterAvatar::LetterOf(title, title));
    }

    void Refresh() override {
        const std::string address = m_address.value_or("");
        if (address.empty())
            return SetDefaultAvatar();
        const auto services = GetContext() ? GetContext()->AppRes() : nullptr;
        if (!services)
            return;
        // With a given name the address manager isn't asked, since GetOrInsert may add the
        // address. An empty given name makes LetterOf fall back on the address.
        const auto person = m_name ? nullptr : services->EMailAddressManager()->GetOrInsert(address);
        const std::wstring letter =
            LetterAvatar::LetterOf(person ? person->GetDisplayName() : m_name.value_or(""), address);
        // Must come before the local picture is set. The letter covers what was shown, and if
        // m_shown still held the same picture, UpdateAvatarInUI would skip it and the letter would
        // stay.
        m_shown = nullptr;
        ShowLetter(letter);
        const auto avatars = services->GAvatarManager();
        UpdateAvatarInUI(address, 0, avatars->GetLocalAvatarImage(letter, address));
        avatars->AsyncGetAvatarImage(
            letter, address, BindWeak(weak_from_this(), &CEMailAvatarView::UpdateAvatarInUI, address));
    }

private:
    void Show(const std::string& address, const std::optional<std::string>& name) {
        // A row that is bound again to the same person keeps its picture, without a flash of the
        // letter or a new lookup.
        if (m_address == address && m_name == name)
            return;
        m_address = address;
        m_name = name;
        Refresh();
    }

    void ShowLetter(const std::wstring& letter) { m_image.SetLetter(letter, LetterAvatar::ColorOf(letter)); }
    void SetDefaultAvatar() { m_image.SetResourceDrawable("default_avatar"); }

    void UpdateAvatarInUI(const std::string& address, int, const IGAvatarManager::image_t& image) {
        // A null image leaves what is shown. An empty m_address equals no address. The exchange
        // comes last, so that a late answer for someone else can't overwrite m_shown.
        if (image && address == m_address && std::exchange(m_shown, image) != image)
            m_image.SetImage(image.Get());
    }

    std::optional<std::string> m_address; // none while no person is shown
    std::optional<std::string> m_name;    // none: as the mail knows it
    CImageView m_image;
    IGAvatarManager::image_t m_shown; // mostly the answer is what was known already
    // The handler uses a bare this. As the last member, the subscription starts when the others
    // exist and is destroyed before them.
    const CTypedNotifyWrapper m_changed =
        G::GlobalNotificationManager()->onAvatarChanged.Add([this](const std::string& address) {
            // The notice may write the address in other case than the one shown here.
            if (m_address && AsciiText::Lower(*m_address) == AsciiText::Lower(address))
                Refresh();
        });
};

} // namespace

boost::shared_ptr<IEMailAvatarViewAction> IEMailAvatarViewAction::CreateNew() {
    return boost::make_shared<CEMailAvatarView>();
}

} // namespace Varnu::UI
