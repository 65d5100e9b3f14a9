#include "DllUIWrapper/controls/table/TableViewSelectModelWrapper.h"

namespace Varnu::UI {

using ZQ::UI::index_path_t;

namespace {

class CRowEventListener : public CFunctionObjectT<CRowEventListener, ZQ::UI::ITableViewSelectEventListener,
                                                  TableViewSelectModelWrapper::RowCallback> {
public:
    using CFunctionObjectT::CFunctionObjectT;
    void OnFire(index_path_t path) override { _Call(path); }
};

class CSelectionListener : public CFunctionObjectT<CSelectionListener, ZQ::UI::ITableViewSelectListener,
                                                   TableViewSelectModelWrapper::SelectionCallback> {
public:
    using CFunctionObjectT::CFunctionObjectT;
    void OnItemSelectedChanged(const index_path_t* paths, int count, bool byUser) override {
        _Call(std::vector<index_path_t>(paths, paths + count), byUser);
    }
};

} // namespace

bool TableViewSelectModelWrapper::GetSelectedIndexList(std::vector<index_path_t>& out) const {
    CMiniComPointerT<IDllPlainList> paths;
    m_model(&Model::GetSelectedIndexList, paths.Receive());
    for (int i = 0; paths && i < paths->GetCount(); ++i)
        out.push_back(*static_cast<const index_path_t*>(paths->GetItem(i)));
    return bool(paths);
}

void TableViewSelectModelWrapper::SelectIndexList(const std::vector<index_path_t>& paths) {
    m_model(&Model::SelectIndexList, paths.empty() ? nullptr : paths.data(), static_cast<int>(paths.size()));
}

void TableViewSelectModelWrapper::SetListItemClick(const RowCallback& callback) {
    if (m_model)
        m_model->SetClickListener(new CRowEventListener(m_life.Guard(callback)));
}

void TableViewSelectModelWrapper::SetListItemDbClick(const RowCallback& callback) {
    if (m_model)
        m_model->SetDoubleClickListener(new CRowEventListener(m_life.Guard(callback)));
}

void TableViewSelectModelWrapper::SetListItemRightClick(const RowCallback& callback) {
    if (m_model)
        m_model->SetRightClickListener(new CRowEventListener(m_life.Guard(callback)));
}

void TableViewSelectModelWrapper::AddSelectListener(const SelectionCallback& callback) {
    if (m_model)
        m_model->AddSelectListener(new CSelectionListener(m_life.Guard(callback)));
}

} // namespace Varnu::UI
