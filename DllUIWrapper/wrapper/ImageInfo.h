#pragma once

#include "DllUIWrapper/wrapper/ImageProcessor.h"

namespace Varnu::Res {

// An image that is decoded when it is first needed. One thread at a time.
class CBaseIdImageInfo {
public:
    virtual ~CBaseIdImageInfo() = default;

    ZQ::Services::INativeImage* GetRaw(); // null, until the next try, when it can't be read
    int GetWidth() { return GetRaw() ? m_image->GetWidth() : 0; }
    int GetHeight() { return GetRaw() ? m_image->GetHeight() : 0; }

protected:
    virtual bool _GetImageData(std::vector<unsigned char>& data) = 0;

private:
    CImageProcessor::Image m_image;
};

class CRawImageInfo : public CBaseIdImageInfo {
public:
    void SetFullPath(const std::wstring& path) { m_path = path; }

protected:
    bool _GetImageData(std::vector<unsigned char>& data) override;

private:
    std::wstring m_path;
};

} // namespace Varnu::Res
