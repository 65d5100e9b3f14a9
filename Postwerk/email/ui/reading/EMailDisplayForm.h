#pragma once

#include <boost/shared_ptr.hpp>

#include <vector>

namespace Varnu {
class CEMailContext;
}

// Mail in a window of its own: one for each conversation and one for each single mail; a second request
// raises it. Folder 0 stands for all folders. UI thread.
namespace Varnu::PluginNS {

void DisplayEMailInForm(const boost::shared_ptr<CEMailContext>& context, int groupId, int folderId);
void DisplayEMailInFormEx(const boost::shared_ptr<CEMailContext>& context, int groupId, int folderId,
                          const std::vector<int>& highlightIds);
void DisplaySingleEMailInForm(const boost::shared_ptr<CEMailContext>& context, int emailId);
// Both close the window a moment later, if there is one and no reply is half-written in it.
void ClosePopedForm(const boost::shared_ptr<CEMailContext>& context, int groupId);
void ClosePopedSingleEmailForm(const boost::shared_ptr<CEMailContext>& context, int emailId);

} // namespace Varnu::PluginNS
