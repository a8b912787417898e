/*
 * Switches a window's root object, canvas and hit testing together, and ties the subscriptions
 * made through Listen to the time it is shown. Show drops old listeners, lets OnShowing subscribe,
 * then activates the root and raises onShow. Hide deactivates first and raises onHide before
 * dropping them.
 */
#include "ui/framework/panels/UIBase.h"

namespace Talvaro
{

void UIBase::Describe(ClassInfo<UIBase> &c)
{
	c.Base<Component>();
	c.Fields<&UIBase::hideOnAwake, &UIBase::moveToLastSiblingOnShow, &UIBase::root, &UIBase::onShow, &UIBase::onHide>();
	c.Methods<&UIBase::Show, &UIBase::Hide, &UIBase::Toggle>();
}

UIBase::~UIBase()
{
	RemoveListeners();
}

SceneObject &UIBase::CacheRoot()
{
	if (!root)
		root = &Self();
	return root ? *root : Self(); // a Ref to a destroyed object is null
}

bool UIBase::IsVisible()
{
	CacheComponents();
	return CacheRoot().IsActiveSelf() && cacheRootCanvas && cacheRootCanvas->IsEnabled();
}

void UIBase::Show()
{
	// Keeps a later OnCreate from applying hideOnAwake over this explicit call.
	isAwaken = true;
	CacheComponents();
	// Must come before OnShowing, or showing a visible window again would subscribe it twice.
	RemoveListeners();
	OnShowing();
	if (cacheRootCanvas)
		cacheRootCanvas->SetEnabled(true);
	if (cacheGraphicRaycaster)
		cacheGraphicRaycaster->SetEnabled(true);
	CacheRoot().SetActive(true);
	onShow();
	if (moveToLastSiblingOnShow)
		CacheRoot().SetSiblingIndex(std::numeric_limits<int>::max());
	showHook(*this);
}

void UIBase::Hide()
{
	isAwaken = true;
	CacheComponents();
	if (cacheRootCanvas)
		cacheRootCanvas->SetEnabled(false);
	if (cacheGraphicRaycaster)
		cacheGraphicRaycaster->SetEnabled(false);
	CacheRoot().SetActive(false);
	// Hiding deselects, which the window's listeners still hear; a listener may also show the window again.
	onHide();
	// If a listener has shown the window again, the subscriptions are the new ones and must stay.
	if (!CacheRoot().IsActiveSelf())
		RemoveListeners();
	hideHook(*this);
}

void UIBase::Toggle()
{
	SetVisible(!IsVisible());
}

void UIBase::CacheComponents()
{
	if (std::exchange(alreadyCachedComponents, true))
		return;
	cacheRootCanvas = &CacheRoot().GetOrAdd<Canvas>();
	cacheGraphicRaycaster = &CacheRoot().GetOrAdd<HitTestGroup>();
}

void UIBase::OnCreate()
{
	if (!isAwaken)
		SetVisible(!hideOnAwake);
}

void UIBase::RemoveListeners()
{
	for (const Subscription &subscription : std::exchange(subscriptions, {}))
		if (subscription.source)
			subscription.remove(&listenerKey);
}

}
