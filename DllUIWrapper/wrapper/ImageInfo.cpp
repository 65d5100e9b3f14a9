/*
 * Decodes an image on first use and keeps it. CRawImageInfo supplies the bytes from its file.
 */
#include "DllUIWrapper/wrapper/ImageInfo.h"

#include "DllUIWrapper/helper/file/FileContentHelper.h"

namespace Varnu::Res {

ZQ::Services::INativeImage* CBaseIdImageInfo::GetRaw() {
    // The order matters: the data is read only while no image is held.
    if (std::vector<unsigned char> data; !m_image && _GetImageData(data))
        m_image = CImageProcessor::Decode(data);
    return m_image.Get();
}

bool CRawImageInfo::_GetImageData(std::vector<unsigned char>& data) {
    const std::string content = FileContentHelper::Load(m_path);
    data.assign(content.begin(), content.end());
    return !data.empty();
}

} // namespace Varnu::Res
