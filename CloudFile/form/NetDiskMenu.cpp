/*
 * Shows the context menu of one file: the full menu is loaded, and the items that don't suit the
 * file's state are taken out before it pops up.
 */
#include "CloudFile/form/NetDiskMenu.h"

#include "CloudFile/sync/CloudFileProcessQueue.h"
#include "DllUIWrapper/controls/menu/MenuCallback.h"
#include "DllUIWrapper/controls/menu/PopupXmlMenuWrapper.h"

namespace Varnu::PluginNS {

void NetDiskMenuUtils::PopupFor(const context_ptr& context, const record_ptr& record,
                                const records_callback_t& insert, bool insertAllowed,
                                const records_callback_t& uploadAgain) {
    // These numbers must match the item ids in the menu's XML.
    enum { Remove = 1, UploadAgain, Insert };
    UI::CPopupXmlMenuWrapper menu;
    menu.LoadMenu("menu/cloudfile_menu.xml");
    if (record->IsUploaded())
        menu.RemoveMenuItem(Remove);
    if (!record->IsFailed())
        menu.RemoveMenuItem(UploadAgain);
    if (!insertAllowed || !record->CanBeLinked())
        menu.RemoveMenuItem(Insert);
    // Captures by value, since a choice may arrive after this method and its reference arguments
    // are gone.
    menu.SetCallback(new UI::CMenuFunction([=](int id) {
        if (id == Remove)
            context->CloudFileProcessQueue()->Remove(record->m_guid);
        else if (id == UploadAgain)
            CallCopy(uploadAgain, record_list_t{record});
        else if (id == Insert)
            CallCopy(insert, record_list_t{record});
    }));
    // An uploaded file that hasn't failed loses all three items when inserting isn't allowed.
    if (!menu.IsNull())
        menu.PopupAtClick();
}

} // namespace Varnu::PluginNS
