#include "engine/ui/layout/Canvas.h"

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/ui/layout/LayoutRect.h"
#include "engine/ui/layout/Ui.h"

namespace Talvaro
{

void Canvas::Describe(ClassInfo<Canvas> &c)
{
	c.Base<Widget>();
	c.Fields<&Canvas::order, &Canvas::isInWorld, &Canvas::maxDistance, &Canvas::hasKeyboardNavigation>();
}

void Canvas::OnEnable()
{
	Widget::OnEnable();
	Self().Watch(*this);
	App().Get<Ui>().Register(*this);
}

void Canvas::OnDisable()
{
	Widget::OnDisable();
	Self().Unwatch(*this);
	App().Get<Ui>().Unregister(*this);
}

void Canvas::ObjectChanged(SceneObject &object, ObjectChange change)
{
	if (change == ObjectChange::Hierarchy)
		App().Get<Ui>().SortCanvases();
}

void HitTestGroup::Describe(ClassInfo<HitTestGroup> &c)
{
	c.Base<Widget>();
}

void CanvasGroup::Describe(ClassInfo<CanvasGroup> &c)
{
	c.Base<Widget>();
	c.Fields<&CanvasGroup::opacity, &CanvasGroup::isInteractable, &CanvasGroup::blocksPointer>();
}

void CanvasGroup::SetOpacity(float value)
{
	value = Clamp01(value);
	if (value == opacity)
		return;
	opacity = value;
	GetRect().InvalidateOpacity();
}

}
