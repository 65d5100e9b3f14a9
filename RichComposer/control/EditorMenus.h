#pragma once

struct IChromeContextMenuHandler;

namespace Varnu {
class CLifeToken;
}

namespace Varnu::UI {

class CChromeFullEditor;

// The menus of a right click in the editor: on a picture, a link, selected text or anywhere else. `life` is
// the editor's. The result carries no reference.
IChromeContextMenuHandler* CreateEditorMenus(CChromeFullEditor& editor, const CLifeToken& life);

} // namespace Varnu::UI
