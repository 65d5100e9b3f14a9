#pragma once

// Every control wrapper, for forms.
#include "DllUIWrapper/controls/Checkbox.h"
#include "DllUIWrapper/controls/EditView.h"
#include "DllUIWrapper/controls/ImageView.h"
#include "DllUIWrapper/controls/PopupButtonWrapper.h"
#include "DllUIWrapper/controls/RadioBoxView.h"
#include "DllUIWrapper/controls/RadioGroupView.h"
#include "DllUIWrapper/controls/RadioGroupWrapper.h"
#include "DllUIWrapper/controls/RichEditView.h"
#include "DllUIWrapper/controls/SimpleControls.h"
#include "DllUIWrapper/controls/SimpleListBoxWrapper.h"
#include "DllUIWrapper/controls/TabPage.h"
#include "DllUIWrapper/controls/TableViewWrapper.h"
#include "DllUIWrapper/controls/TextView.h"
