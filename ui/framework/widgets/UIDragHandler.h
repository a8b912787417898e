#pragma once

#include <vector>

#include "engine/core/scene/Component.h"
#include "engine/ui/input/PointerEvents.h"

namespace Talvaro
{

class Button;
class Canvas;
class Widget;

// Base of drag sources. While it is dragged, the element lies on top of the root canvas and lets the pointer through to
// the drop targets; a placeholder keeps its slot in the layout. A drop target ignores a source whose isDropped is set,
// and sets it before acting. A subclass decides in OnEndDrag, after the base, what a release outside any target means.
// The drag is cancelled when the element's window is hidden. If the window is destroyed, so is the element.
class UIDragHandler : public Component, public IDrag
{
public:
	static void Describe(ClassInfo<UIDragHandler> &c);

	// The objects that are being dragged on the current peer.
	static std::vector<SceneObject *> DraggingObjects();
	// The placeholder of an element that is being dragged; otherwise the element itself.
	static SceneObject &InLayout(SceneObject &element);
	// Cancels the drags of `object` and of elements from inside it.
	static void CancelDrags(const SceneObject &object);

	Ref<SceneObject> rootTransform; // the element that moves; null: its own object
	bool isDropped = false;         // also set for a cancelled drag, so that nothing acts on it

	virtual bool CanDrag() const { return true; }
	bool IsDragging() const { return placeholder.Identity() != 0; }
	Canvas *CacheCanvas() const { return cacheCanvas; } // the root canvas
	void CancelDrag();

	bool AcceptsDrag(const PointerEvent &event) override;
	void OnBeginDrag(const PointerEvent &event) override;
	void OnDrag(const PointerEvent &event) override;
	void OnEndDrag(const PointerEvent &event) override;

protected:
	void OnStart() override;

private:
	void PutBack();

	Ref<Canvas> cacheCanvas;
	std::vector<Ref<Widget>> cacheGraphics; // the hit targets under the root at its start
	Ref<SceneObject> placeholder;
	Ref<Button> attachedButton;
	Vector3 defaultLocalPosition = Zero, defaultLocalScale = One;
	Vector2 defaultFixedSize{0.0f, 0.0f};
};

}
