#pragma once

#include "engine/ui/layout/Widget.h"

namespace Talvaro
{

// Root of a widget tree. Descendants are drawn in hierarchy order, later siblings on top. A root canvas fills the
// screen and caches each child in a layer of its own, so widgets that change independently belong in separate children.
// A nested canvas only toggles visibility: disabling it hides its subtree, whose objects stay active.
class Canvas : public Widget, private ObjectWatcher
{
public:
	static void Describe(ClassInfo<Canvas> &c);

	int order = 0; // sort order among root canvases; higher is on top
	// Follows its object's world position at a constant screen size, as nameplates do.
	bool isInWorld = false;
	float maxDistance = 60.0f; // metres from the camera; a world canvas is culled beyond it
	// Enables keyboard navigation without an enclosing window, for full-screen menus.
	bool hasKeyboardNavigation = false;

	void OnEnable() override;
	void OnDisable() override;
	int PaintOrder() const override { return 0; }

	Canvas() { isHitTarget = false; }

private:
	// Reparenting may change whether it is a root.
	void ObjectChanged(SceneObject &object, ObjectChange change) override;
};

// While disabled, excludes its object and all descendants from hit testing.
class HitTestGroup : public Widget
{
public:
	static void Describe(ClassInfo<HitTestGroup> &c);
	HitTestGroup() { isHitTarget = false; }
};

// Applies opacity, interactability and pointer blocking to its object and all descendants.
class CanvasGroup : public Widget
{
public:
	static void Describe(ClassInfo<CanvasGroup> &c);
	CanvasGroup() { isHitTarget = false; }

	float Opacity() const { return opacity; }
	void SetOpacity(float value);
	bool IsInteractable() const { return isInteractable; }
	bool BlocksPointer() const { return blocksPointer; }
	void SetBlocksPointer(bool value) { blocksPointer = value; }

private:
	float opacity = 1.0f;
	bool isInteractable = true; // false disables all descendant controls
	bool blocksPointer = true;
};

}
