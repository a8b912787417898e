#pragma once

#include "engine/ui/layout/Widget.h"

namespace Talvaro
{

// What stands below a canvas is drawn, in the order of the hierarchy, later siblings on top. The topmost canvas fills
// the screen; each of its children is painted for itself, so put what changes alone there. Canvases below it only
// switch their part of the tree off and on: a disabled one hides it, while its objects stay active and go on.
class Canvas : public Widget, private ObjectWatcher
{
public:
	static void Describe(ClassInfo<Canvas> &c);

	int order = 0; // of topmost canvases: higher ones lie above
	// Stands in the world, at its object's position, as large as on the screen: for names over heads.
	bool isInWorld = false;
	float farthest = 60.0f; // metres from the camera; farther ones are not shown
	// Its controls can be reached by the keyboard without a window around them: for menus that fill the screen.
	bool takesKeys = false;

	void OnEnable() override;
	void OnDisable() override;
	int Depth() const override { return 0; }

	Canvas() { catchesPointer = false; }

private:
	void ObjectChanged(SceneObject &object, ObjectChange change) override; // it may not be the topmost any more
};

// While disabled, nothing of its object and below catches the pointer.
class PointerCatcher : public Widget
{
public:
	static void Describe(ClassInfo<PointerCatcher> &c);
	PointerCatcher() { catchesPointer = false; }
};

// Fades its object with all that is below.
class CanvasGroup : public Widget
{
public:
	static void Describe(ClassInfo<CanvasGroup> &c);
	CanvasGroup() { catchesPointer = false; }

	float Opacity() const { return opacity; }
	void SetOpacity(float value);
	bool IsInteractable() const { return isInteractable; }
	void SetInteractable(bool value);
	bool BlocksPointer() const { return blocksPointer; }
	void SetBlocksPointer(bool value) { blocksPointer = value; }

private:
	float opacity = 1.0f;
	bool isInteractable = true; // controls below can be used
	bool blocksPointer = true;
};

}
