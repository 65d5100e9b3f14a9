/*
 * Builds the editor's context menus and carries out what is chosen in them. A right click reaches
 * OnContextMenu(), which picks a menu by what lies under the mouse and remembers the address of
 * the picture or link. The chosen number then goes with that address through the guarded callback
 * to Run(), which turns it into a call on the editor or its view.
 */
#include "RichComposer/control/EditorMenus.h"

#include "DllUIWrapper/controls/menu/MenuCallback.h"
#include "DllUIWrapper/controls/menu/PopupXmlMenuWrapper.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/platform/ClipboardHelper.h"
#include "DllUIWrapper/wrapper/OSCallManager.h"
#include "RichComposer/control/ChromeFullEditor.h"

namespace Varnu::UI {
namespace {

// These numbers are also the item ids in the menu files, where GetHandleByMenuId() looks them up,
// so both must change together. The picture sizes count up from FirstImageSize, so nothing may be
// numbered after it.
enum Command {
    Cut = 1,
    Copy,
    Paste,
    SelectAll,
    Delete,
    PastePlainText,
    SaveImage = 21,
    CopyImage,
    DeleteImage,
    ImageSize,
    OpenLink = 30,
    FirstImageSize = 40,
};
constexpr int kImageSizes[] = {100, 80, 60, 50, 30, 20}; // per cent

void Run(CChromeFullEditor& editor, int command, const std::string& address) {
    CRichComposer& view = editor.View();
    switch (command) {
    case Cut:
        return view.Cut();
    case Copy:
        return view.Copy();
    case Paste:
        // DoImagePaste() gets the first try, at pictures and links. The view's own paste runs only
        // if it took nothing, or the content would go in twice.
        if (!ClipboardHelper::IsSilent() && editor.DoImagePaste() == CChromeFullEditor::Pasted::Nothing)
            view.Paste();
        return;
    case SelectAll:
        return view.SelectAll();
    case Delete:
        return view.Delete();
    case PastePlainText:
        return view.Call("qzt_editor_pastePlainText");
    case SaveImage:
        return view.Download(address);
    case CopyImage:
        return view.Call("qzt_editor_copy_img_at_cursor");
    case DeleteImage:
        return view.Call("qzt_editor_del_img_at_cursor");
    case OpenLink:
        return OSCallWrapper::OpenLink(address);
    default:
        // The distance from FirstImageSize is the index into the sizes: 43 - 40 = 3 gives 50 per
        // cent. Numbers outside the table do nothing.
        if (const int size = command - FirstImageSize; size >= 0 && size < std::ssize(kImageSizes))
            view.AdjustImageSize(kImageSizes[size]);
    }
}

// Holds just the guarded choice and not the editor itself, as the view may keep this object.
class ChromeContextMenuHandlerImpl
    : public CBaseMiniComImplT<ChromeContextMenuHandlerImpl, IChromeContextMenuHandler> {
public:
    using Choice = boost::function<void(int command, const std::string& address)>;

    explicit ChromeContextMenuHandlerImpl(Choice choice) : m_choice(std::move(choice)) {}

    void OnContextMenu(IChromeContextMenuParam* click) override {
        CPopupXmlMenuWrapper menu;
        CMiniComPointerT<IDllStringA> address;
        // The picture is tested first, so one inside a link gets the picture menu. If the address
        // can't be had, no menu opens.
        if (click->IsImage()) {
            if (!click->GetImageUrl(address.Receive()))
                return;
            menu.LoadMenu("menu/chrome_edit_image.xml");
            // The ids rise in step with the table, from 40 for 100 per cent to 45 for 20, which is
            // what Run() counts on.
            for (int id = FirstImageSize; const int size : kImageSizes)
                menu.AddItem(menu.GetHandleByMenuId(ImageSize),
                             LangUtils::GetMText(std::to_string(size) + "%"), id++);
        } else if (click->IsLink()) {
            if (!click->GetLinkUrl(address.Receive()))
                return;
            menu.LoadMenu("menu/chrome_edit_link.xml");
        } else if (click->IsSelectedText()) {
            menu.LoadMenu("menu/chrome_edit_text.xml");
        } else {
            menu.LoadMenu("menu/chrome_edit_all.xml");
            // Nothing is selected here, so there is nothing to cut, copy or delete. An item that
            // the menu lacks is passed over.
            for (const Command command : {Cut, Copy, Delete})
                if (void* const item = menu.GetHandleByMenuId(command))
                    menu.EnableMenuItem(item, false);
        }
        // The choice and the address are copied into the callback, so it needs neither this object
        // nor the click. For text and empty places the address is empty.
        menu.SetCallback(
            new CMenuFunction([choice = m_choice, text = std::string(address ? address->GetCString() : "")](
                                  int id) { choice(id, text); }));
        menu.PopupAtClick();
    }

private:
    const Choice m_choice;
};

} // namespace

IChromeContextMenuHandler* CreateEditorMenus(CChromeFullEditor& editor, const CLifeToken& life) {
    return new ChromeContextMenuHandlerImpl(life.Guard(ChromeContextMenuHandlerImpl::Choice(
        [&editor](int command, const std::string& address) { Run(editor, command, address); })));
}

} // namespace Varnu::UI
