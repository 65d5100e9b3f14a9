/*
 * Turns editor operations into script calls on the page. Text is escaped or written as JSON before
 * it becomes part of a script. Pictures chosen from disk are checked and copied first, and then
 * take the same way in as other pictures.
 */
#include "RichComposer/control/RichComposerView.h"

#include "DllUIWrapper/dlg/ToastDialog.h"
#include "DllUIWrapper/helper/AnyFormatString.h"
#include "DllUIWrapper/helper/CodecConvertHelper.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/file/FileActionUtils.h"
#include "DllUIWrapper/helper/format/ScriptTextHelper.h"
#include "DllUIWrapper/platform/KeptFiles.h"
#include "DllUIWrapper/wrapper/ImageProcessor.h"
#include "RichComposer/control/PictureFiles.h"
#include "platform/json11/Json.h"

namespace Varnu::UI {
namespace {

// The lowest byte is red and the third is blue, so 0x336699 becomes "#996633". Anything above 24
// bits is dropped.
std::string ColorText(unsigned int color) {
    return AnyFormatString("#%02x%02x%02x", color & 255, color >> 8 & 255, color >> 16 & 255);
}

} // namespace

// Only the argument is escaped; the function's name goes into the script as it is.
void CRichComposer::Call(const char* function, const std::string& argument) {
    CallJS(function + ("('" + CScriptTextHelper::Escape(argument) + "');"));
}

void CRichComposer::InsertImage(const std::wstring& path) {
    if (path.empty())
        return CPictureFiles::TellOfFailure();
    const json11::Json image = json11::Json::object{{"imageURL", CCodecConvertHelper::UnicodeToUtf8(path)}};
    CallJS("qzt_editor_insert_image(" + image.dump() + ");");
}

// What a link leads to would go out behind the sign of a broken picture.
void CRichComposer::InsertChosenImage(const std::wstring& path) {
    const std::wstring file = FileActionUtils::FollowLink(path);
    // The size is tested first, so a huge file is never loaded. Only the target of a link must
    // also prove to be a picture.
    if (CPictureFiles::IsTooLarge(file) || (file != path && !CImageProcessor::LoadImageFromFile(file)))
        return Dlg::CToastDialog::ShowMessage(LangUtils::GetMText("This picture can't be read."));
    // If the copy fails, its empty path makes InsertImage() show the message.
    InsertImage(CKeptFiles::Copy(file));
}

// The options go in unescaped, so they must already be a valid script expression.
void CRichComposer::InsertHTML(const std::string& html, const std::string& options) {
    CallJS("qzt_editor_insert_html('" + CScriptTextHelper::Escape(html) + "'," + options + ");");
}

void CRichComposer::ChangeFontName(const std::wstring& name) {
    Call("qzt_editor_change_font_name", CCodecConvertHelper::UnicodeToUtf8(name));
}

void CRichComposer::SetForeColor(unsigned int color) {
    Call("qzt_editor_change_text_color", ColorText(color));
}

void CRichComposer::SetBgColor(unsigned int color) {
    Call("qzt_editor_change_text_bgcolor", ColorText(color));
}

} // namespace Varnu::UI
