/*
 * Runs the page that changes an account's picture. Attach binds the controls, fills the grid with
 * the built-in pictures and shows the present avatar in both previews. A click in the grid and a
 * loaded file meet in __Choose, which keeps the picture in m_chosen and previews it. Nothing is
 * stored before SaveChoice hands m_chosen to the avatar manager.
 */
#include "Postwerk/avatar/ui/AvatarEditor.h"

#include "DllUIWrapper/controls/Controls.h"
#include "DllUIWrapper/dlg/FileDialogs.h"
#include "DllUIWrapper/dlg/ToastDialog.h"
#include "DllUIWrapper/form/XmlForm.h"
#include "DllUIWrapper/helper/BindWeak.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/wrapper/ImageInfo.h"
#include "Postwerk/avatar/DefaultAvatarManager.h"
#include "Postwerk/avatar/GAvatarManager.h"
#include "Postwerk/avatar/LetterAvatar.h"
#include "Postwerk/avatar/ui/DefaultAvatarSection.h"
#include "Postwerk/context/ApplicationResource.h"
#include "Postwerk/context/EMailAccountManager.h"
#include "Postwerk/context/EMailContext.h"
#include "Postwerk/email/model/address/EMailAddress.h"
#include "Postwerk/email/model/address/EMailAddressManager.h"

namespace Varnu::UI {
namespace {

using image_t = CImageProcessor::Image;

// The side of the square to which a picture from a file is scaled; built-in ones are saved in the
// size they have.
constexpr int kAvatarSide = 80;

class CAvatarEditor : public CBaseContextObject,
                      public IAvatarEditorAction,
                      public boost::enable_shared_from_this<CAvatarEditor> {
public:
    // The context must have an account, as its address is read here and kept for the editor's
    // whole life.
    CAvatarEditor(const boost::shared_ptr<CEMailContext>& context, CXmlForm* form)
        : CBaseContextObject(context)
        , m_form(form)
        , m_address(context->EMailAccountManager()->GetAccount()) {}
    // The grid knows the section by a plain pointer, and m_section, declared after m_grid, is
    // destroyed before it. The grid has to let go of it first.
    ~CAvatarEditor() override { m_grid.SetAdapter(nullptr); }

    void Attach(ZQ::UI::IUIObject* control);
    bool SaveChoice() override;

private:
    void __OnTabChanged(const std::string& name);
    void __ShowCurrent();
    void __AskForFile();
    void __Load(const std::wstring& path);
    void __FitArea(int width, int height);
    void __Choose(const image_t& picture);

    CXmlForm* const m_form;
    const std::string m_address;
    CImageView m_loaded, m_preview, m_smallPreview;
    CPanelView m_editor, m_area;
    CButton m_change;
    CRadioGroupWrapper m_tabs;
    CTabPage m_pages;
    CPagerViewWrapper m_grid;
    CDefaultAvatarSection m_section;
    image_t m_chosen;
};

void CAvatarEditor::Attach(ZQ::UI::IUIObject* control) {
    m_loaded.Attach(control->FindChild("image_slot"));
    m_editor.Attach(control->FindChild("editor"));
    m_area.Attach(m_editor.FindControl("area"));
    m_preview.Attach(control->FindChild("preview"));
    m_smallPreview.Attach(control->FindChild("preview32"));
    m_change.Attach(control->FindChild("change"), [this] { __AskForFile(); });
    m_pages.Attach(control->FindChild("avatar_pages"));
    m_tabs.Attach(control->FindChild("avatar_tabs"));
    m_tabs.SetCallback([this](ZQ::UI::IUIObject* item) { __OnTabChanged(item->GetName()); });
    m_tabs.SetCheckedItem("box_avatar_default");
    m_section.onClick = BindWeak(weak_from_this(), &CAvatarEditor::__Choose);
    // The pictures and the click handler are in place before the grid gets the adapter, so it
    // can't ask a half-filled section.
    m_section.pictures = G::DefaultAvatarManager()->GetAvatarList();
    m_grid.Attach(m_pages.FindControl("default_avatar_panel"));
    m_grid.SetAdapter(&m_section);
    m_grid.NotifyDataSetChanged();
    __ShowCurrent();
}

void CAvatarEditor::__OnTabChanged(const std::string& name) {
    if (name == "box_avatar_customise")
        m_pages.ShowPage("customise_page");
    else if (name == "box_avatar_default")
        m_pages.ShowPage("default_avatar_page");
}

// Shows the avatar without putting it into m_chosen, so that SaveChoice has nothing to store until
// the person picks something. Without a picture both previews show the letter on its colour.
void CAvatarEditor::__ShowCurrent() {
    const auto services = GetContext()->AppRes();
    const std::wstring letter = LetterAvatar::LetterOf(
        services->EMailAddressManager()->GetOrInsert(m_address)->GetDisplayName(), m_address);
    const image_t current = services->GAvatarManager()->GetLocalAvatarImage(letter, m_address);
    for (CImageView* preview : {&m_preview, &m_smallPreview})
        current ? preview->SetImage(current.Get())
                : preview->SetLetter(letter, LetterAvatar::ColorOf(letter));
}

void CAvatarEditor::__AskForFile() {
    // The weak binding keeps a dialog that is still open from holding the editor alive.
    Dlg::COpenFileDialog::OpenFor(m_form,
                                  LangUtils::GetMText("image file filter *.jpg*.bmp*.png|*.jpg;*.bmp;*.png"),
                                  BindWeak(weak_from_this(), &CAvatarEditor::__Load));
}

void CAvatarEditor::__Load(const std::wstring& path) {
    // An empty path leaves the previews and an earlier choice as they were, and so does a file
    // that can't be read.
    if (path.empty())
        return;
    Res::CRawImageInfo file;
    file.SetFullPath(path);
    const image_t picture = file.GetRaw();
    if (!picture)
        return Dlg::CToastDialog::ShowMessage(LangUtils::GetMText("This picture can't be read."));
    const int width = file.GetWidth(), height = file.GetHeight();
    __FitArea(width, height);
    m_loaded.SetImage(picture.Get());
    // The square in the middle: the whole of a photo would be squeezed.
    const int side = std::min(width, height);
    // A photo of 1200 by 800 has side 800 and is cut from x 200, y 0; the 200 columns at either
    // edge are lost. The large view still shows the whole photo.
    __Choose(CImageProcessor::RawResizeImage(picture, {(width - side) / 2, (height - side) / 2, side, side},
                                             kAvatarSide, kAvatarSide));
}

void CAvatarEditor::__FitArea(int width, int height) {
    if (!m_area.GetControl())
        return;
    const ZQ::Types::ZQRect room = m_editor.GetControl()->GetRect();
    // The smaller scale makes both sides fit: 1200 by 800 in a room of 300 by 300 gives 0.25 and
    // 0.375, so the area becomes 300 by 200. Small pictures are enlarged in the same way. The
    // casts are needed, as whole numbers would divide to 0.
    const float scale = std::min(float(room.width) / width, float(room.height) / height);
    auto layout = m_area.GetControl()->GetLayout();
    layout.width = static_cast<int>(width * scale);
    layout.height = static_cast<int>(height * scale);
    m_area.GetControl()->SetLayout(layout);
}

void CAvatarEditor::__Choose(const image_t& picture) {
    // Resizing may yield no picture; the earlier choice then stays, together with its previews.
    if (!picture)
        return;
    m_chosen = picture;
    m_preview.SetImage(picture.Get());
    m_smallPreview.SetImage(picture.Get());
}

bool CAvatarEditor::SaveChoice() {
    const auto services = m_chosen ? GetContext()->AppRes() : nullptr;
    if (services && !services->GAvatarManager()->Save(m_address, m_chosen)) {
        Dlg::CToastDialog::ShowMessage(LangUtils::GetMText("The settings could not be saved."));
        return false;
    }
    // Forgotten once it is stored, so that a second call doesn't save it again. After a failure it
    // is kept, and the person can try once more.
    m_chosen = {};
    return true;
}

} // namespace

boost::shared_ptr<IAvatarEditorAction>
IAvatarEditorAction::CreateNew(const boost::shared_ptr<CEMailContext>& context, CXmlForm* form,
                               ZQ::UI::IUIObject* control) {
    // Attach can't be part of the constructor: weak_from_this is empty until a shared pointer owns
    // the editor, and the click handler would be bound to nothing.
    const auto editor = boost::make_shared<CAvatarEditor>(context, form);
    editor->Attach(control);
    return editor;
}

} // namespace Varnu::UI
