#pragma once

#include <utility>

#include "engine/core/object/Object.h"

namespace Talvaro
{

// Helpers for the optional views inside an entry. Unlike Show and Hide, they raise nothing while the visibility stays.

template <class View> void HideSubView(const Ref<View> &view)
{
	// A view that has not been created yet would show itself at its creation.
	if (view && (!view->AlreadyCachedComponents() || view->IsVisible()))
		view->Hide();
}

// Shows a view that has just been filled.
template <class View> void ShowSubView(const Ref<View> &view)
{
	if (!view->IsVisible())
		view->Show();
}

// Shows the view with `data` if `isShown`, and hides it otherwise.
template <class View> void ShowSubView(const Ref<View> &view, typename View::DataType data, bool isShown = true)
{
	if (!isShown || !view)
		return HideSubView(view);
	ShowSubView(view);
	view->SetData(std::move(data));
}

// The same for amount and stats views, whose mode is set first.
template <class View>
void ShowAmounts(const Ref<View> &view, typename View::DataType data, bool isBonus, bool isShown = true)
{
	if (view)
		view->isBonus = isBonus;
	ShowSubView(view, std::move(data), isShown);
}
template <class View>
void ShowAmounts(const Ref<View> &view, typename View::DataType data, typename View::DisplayType displayType,
				 bool isBonus, bool isShown = true)
{
	if (view)
		view->displayType = displayType;
	ShowAmounts(view, std::move(data), isBonus, isShown);
}

}
