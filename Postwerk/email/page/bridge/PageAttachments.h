#pragma once

#include <boost/shared_ptr.hpp>

#include <string>

namespace Varnu {
class CEMailContext;
}

// Hands the files and pictures of a page's mails to the desktop. UI thread.
namespace Varnu::UI {

class CChromeView;

namespace PageAttachments {

// `keys` are attachments' keys with commas between them; a bad one ends the whole operation. Files that are
// not stored yet are left out, and fetched for the next time.
void Drag(const boost::shared_ptr<CEMailContext>& context, CChromeView& view, const std::string& keys);
void Copy(CEMailContext& context, const std::string& keys);

// These do nothing unless the address begins with "cid:".
void DragPicture(const boost::shared_ptr<CEMailContext>& context, CChromeView& view, const std::string& url);
void OpenPicture(CEMailContext& context, const std::string& url);
void SavePicture(CEMailContext& context, const std::string& url);

} // namespace PageAttachments
} // namespace Varnu::UI
