/*
 * Draws a section header with a title and, where the section can be folded, an arrow for its
 * state; the list's owner keeps that state and passes it in.
 */
#pragma once

#include "DllUIWrapper/controls/ImageView.h"
#include "DllUIWrapper/controls/TextView.h"
#include "DllUIWrapper/controls/table/LayoutCell.h"
#include "DllUIWrapper/helper/LangUtils.h"
#include "DllUIWrapper/helper/TimeHelper.h"

#include <optional>

namespace Varnu::PluginNS {

// The header of a section of the correspondent list.
class CEMailAddressDayCellView : public UI::CLayoutCellT<CEMailAddressDayCellView> {
public:
    static constexpr const char* kLayout = "dialoga/email_section_day_cell.xml";

    void OnAttach() {
        m_day.Attach(FindControl("day"));
        m_arrow.Attach(FindControl("fold_arrow"));
    }

    void SetText(const std::wstring& text) { m_day.SetText(text); }
    // A label above label_earlier is no time span and gets the VIP title; label_earlier and those
    // below it are named by TimeHelper.
    void SetDay(time_of_label_t label) {
        SetText(label > label_earlier ? LangUtils::GetMText("VIP Unread")
                                      : TimeHelper::GetTimeLabelString(label));
    }
    // Nothing for a section that can't be folded.
    void SetFolded(std::optional<bool> folded) {
        // This tests for a value, not for true: an unfolded section holds false and still shows
        // its arrow.
        m_arrow.SetVisible(folded.has_value());
        if (folded)
            m_arrow.SetResourceDrawable(*folded ? "icon_next" : "icon_unfold");
    }

private:
    UI::CTextView m_day;
    UI::CImageView m_arrow;
};

} // namespace Varnu::PluginNS
