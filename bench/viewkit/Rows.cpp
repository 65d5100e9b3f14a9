#include "bench/viewkit/Rows.h"

#include "platform/viewkit/Application.h"
#include "platform/viewkit/Services.h"

#include <string>

using namespace ZQ::UI;

int Rows::GetSectionCount() {
    return 1;
}

int Rows::GetRowCount(int) {
    return kRows;
}

item_id_t Rows::GetItemId(index_path_t path) {
    return path.row + 1000;
}

int Rows::GetItemHeight(index_path_t) {
    return 60;
}

int Rows::GetSectionItemHeight(int) {
    return 0;
}

int Rows::GetViewType(index_path_t path) {
    return path.row & 1;
}

IUIObject* Rows::GetView(index_path_t path, IUIObject* reused) {
    ++asked;
    made += !reused;
    auto* const layouts = GetApplication()->GetServiceContainer()->GetXmlUIService();
    IUIObject* const view = reused ? reused : layouts->CreateView("row.xml");
    view->FindChild("subject")->SetText(std::to_wstring(path.row).c_str());
    return view;
}
