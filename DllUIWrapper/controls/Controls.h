#pragma once

// Every control wrapper, for forms.
#include "DllUIWrapper/controls/Checkbox.h"
#include "DllUIWrapper/controls/EditView.h"
#include "DllUIWrapper/controls/ImageView.h"
#include "DllUIWrapper/controls/RadioBoxView.h"
#include "DllUIWrapper/controls/RadioGroupView.h"
#include "DllUIWrapper/controls/RadioGroupWrapper.h"
#include "DllUIWrapper/controls/RichEditView.h"
#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/controls/TabPage.h"
#include "DllUIWrapper/controls/TextView.h"
#include "DllUIWrapper/controls/menu/PopupButtonWrapper.h"
#include "DllUIWrapper/controls/table/SimpleListBoxWrapper.h"
#include "DllUIWrapper/controls/table/TableViewWrapper.h"
