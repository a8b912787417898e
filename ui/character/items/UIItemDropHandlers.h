#pragma once

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Component.h"
#include "engine/ui/input/PointerEvents.h"

namespace Talvaro
{

class LayoutRect;
class UICharacterItem;
class UIDragHandler;

// The drag handler of what was released over `target`; null if it is outside or another target has taken it.
UIDragHandler *FindUnclaimedDrag(const Component &target, const PointerEvent &event);

// On an entry of the bag, of a storage or of the equipment: swaps, merges, stores, takes or equips into that slot.
class UICharacterItemDropHandler : public Component, public IDrop
{
public:
	static void Describe(ClassInfo<UICharacterItemDropHandler> &c);

	Ref<UICharacterItem> uiCharacterItem; // null: the entry on its own object

	void OnDrop(const PointerEvent &event) override;

protected:
	void OnStart() override;
};

// An equipment slot: equips what comes from the bag and swallows every other drag. Put it on a frame around the entry,
// so that it stays in place while the worn piece itself is dragged.
class UIEquipItemSlotDropHandler : public Component, public IDrop, public IPointerHover
{
public:
	static void Describe(ClassInfo<UIEquipItemSlotDropHandler> &c);

	Ref<UICharacterItem> uiCharacterItem; // null: the entry on its own object
	Ref<SceneObject> objectFits;          // active while an item of the bag is dragged that may go here
	Ref<SceneObject> objectRefused;       // active while one that may not is held over the slot

	void OnDrop(const PointerEvent &event) override;
	void OnPointerEnter(const PointerEvent &event) override { isHovered = true; }
	void OnPointerExit(const PointerEvent &event) override { isHovered = false; }

protected:
	void OnStart() override;
	void OnUpdate() override;
	void OnDisable() override { isHovered = false; }

private:
	bool isHovered = false;
};

// Base of the areas that take an item of the player's bag or equipment, and swallow every other drag.
class UIItemDropArea : public Component, public IDrop
{
public:
	static void Describe(ClassInfo<UIItemDropArea> &c);

	Ref<LayoutRect> dropRect; // narrows the area; null: all of its own object

	void OnDrop(const PointerEvent &event) override;

protected:
	virtual void OnItemDropped(UICharacterItem &entry) = 0;
};

class UIRefineItemDropHandler : public UIItemDropArea
{
public:
	static void Describe(ClassInfo<UIRefineItemDropHandler> &c) { c.Base<UIItemDropArea>(); }

protected:
	void OnItemDropped(UICharacterItem &entry) override;
};

class UISellItemDropHandler : public UIItemDropArea
{
public:
	static void Describe(ClassInfo<UISellItemDropHandler> &c) { c.Base<UIItemDropArea>(); }

protected:
	void OnItemDropped(UICharacterItem &entry) override;
};

}
