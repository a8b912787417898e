#include "ui/framework/widgets/UIDragHandler.h"

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/ui/layout/Canvas.h"
#include "engine/ui/layout/LayoutRect.h"
#include "engine/ui/widgets/Control.h"

namespace Talvaro
{

namespace
{

struct ActiveDrags
{
	struct Drag
	{
		Ref<UIDragHandler> handler;
		Ref<SceneObject> element, placeholder;
	};
	std::vector<Drag> drags;

	// The lifted element is no longer part of its window, so the window's fate is read from the placeholder.
	explicit ActiveDrags(Application &app)
	{
		app.AddFrameCallback(FramePhase::LateUpdate, [this] { EndOrphans(); });
	}

	void EndOrphans()
	{
		for (const Drag &drag : std::vector(drags))
			if (drag.handler && (!drag.placeholder || !drag.placeholder->IsActive() || !drag.handler->IsRunning()))
				drag.handler->CancelDrag();
			else if (!drag.handler && drag.placeholder)
				drag.placeholder->Destroy();
		std::erase_if(drags, [](const Drag &drag) { return !drag.handler; });
	}

	static std::vector<Drag> &Current() { return Application::Current().Get<ActiveDrags>().drags; }
};

}

void UIDragHandler::Describe(ClassInfo<UIDragHandler> &c)
{
	c.Base<Component>();
	c.Fields<&UIDragHandler::rootTransform>();
}

std::vector<SceneObject *> UIDragHandler::DraggingObjects()
{
	std::vector<SceneObject *> objects;
	for (const auto &drag : ActiveDrags::Current())
		if (drag.handler && drag.placeholder)
			objects.push_back(&drag.handler->Self());
	return objects;
}

SceneObject &UIDragHandler::InLayout(SceneObject &element)
{
	for (const auto &drag : ActiveDrags::Current())
		if (drag.element == &element && drag.placeholder)
			return *drag.placeholder;
	return element;
}

void UIDragHandler::CancelDrags(const SceneObject &object)
{
	for (const auto &drag : std::vector(ActiveDrags::Current()))
		if (drag.handler && (drag.element == &object || (drag.placeholder && drag.placeholder->IsDescendantOf(object))))
			drag.handler->CancelDrag();
}

void UIDragHandler::CancelDrag()
{
	if (!IsDragging())
		return;
	isDropped = true;
	PutBack();
}

bool UIDragHandler::AcceptsDrag(const PointerEvent &event)
{
	// Drop targets also hear of a drag that never began, for example because the element was inactive at that moment.
	if (!IsDragging())
		isDropped = true;
	return event.button == Key::MouseLeft && !event.isSwipe;
}

void UIDragHandler::OnBeginDrag(const PointerEvent &event)
{
	if (IsDragging() || !CanDrag() || !cacheCanvas || !rootTransform || !rootTransform->Parent())
		return;
	SceneObject &element = *rootTransform;
	isDropped = false;
	defaultLocalPosition = element.LocalPosition();
	defaultLocalScale = element.LocalScale();

	auto &rect = element.GetOrAdd<LayoutRect>();
	placeholder = &SceneObject::Make(App(), "Placeholder", element.Parent());
	placeholder->SetSiblingIndex(element.SiblingIndex());
	auto &slot = placeholder->Add<LayoutRect>();
	slot.SetFixedSize(rect.Size());
	slot.SetIgnoresLayout(rect.IgnoresLayout());
	ActiveDrags::Current().push_back({this, &element, placeholder});

	// An element that fills its parent would fill the canvas.
	defaultFixedSize = rect.FixedSize();
	rect.SetFixedSize(rect.Size());
	element.SetParent(&cacheCanvas->Self());
	attachedButton = element.Get<Button>();
	if (attachedButton && !attachedButton->IsInteractable())
		attachedButton = nullptr;
	if (attachedButton)
		attachedButton->SetInteractable(false);
	for (const Ref<Widget> &graphic : cacheGraphics)
		if (graphic)
			graphic->SetHitTarget(false);
}

void UIDragHandler::OnDrag(const PointerEvent &event)
{
	if (IsDragging() && CanDrag() && rootTransform)
		rootTransform->SetPosition({event.position, 0.0f});
}

void UIDragHandler::OnEndDrag(const PointerEvent &event)
{
	if (IsDestroyed())
		isDropped = true;
	if (IsDragging())
		PutBack();
}

void UIDragHandler::OnStart()
{
	if (!rootTransform)
		rootTransform = &Self();
	for (const SceneObject *object = &Self(); object; object = object->Parent())
		if (auto *canvas = object->Get<Canvas>())
			cacheCanvas = canvas;
	for (Widget *widget : rootTransform->GetAllInChildren<Widget>())
		if (widget->IsHitTarget())
			cacheGraphics.emplace_back(widget);
}

void UIDragHandler::PutBack()
{
	std::erase_if(ActiveDrags::Current(), [&](const auto &drag) { return drag.handler.Identity() == Identity(); });
	SceneObject *slot = std::exchange(placeholder, nullptr);
	if (rootTransform && slot)
	{
		rootTransform->SetParent(slot->Parent(), false);
		rootTransform->SetSiblingIndex(slot->SiblingIndex());
		rootTransform->GetOrAdd<LayoutRect>().SetFixedSize(defaultFixedSize);
		rootTransform->SetLocalPosition(defaultLocalPosition);
		rootTransform->SetLocalScale(defaultLocalScale);
	}
	else if (rootTransform)
	{
		isDropped = true;
		rootTransform->Destroy();
	}
	if (slot)
		slot->DestroyNow();
	if (attachedButton)
		attachedButton->SetInteractable(true);
	for (const Ref<Widget> &graphic : cacheGraphics)
		if (graphic)
			graphic->SetHitTarget(true);
}

}
