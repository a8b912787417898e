#pragma once

#include <any>

#include "ui/framework/panels/UIBase.h"

namespace Talvaro
{

class UISelectionManager;

// An entry as seen by code that doesn't know its data type.
class IUISelectionEntry
{
public:
	virtual ~IUISelectionEntry() = default;
	virtual bool IsSelected() const = 0;
	virtual void ForceUpdate() = 0;
	virtual void SetAnyData(const std::any &data) = 0; // ignores a value of another type
	virtual std::any GetAnyData() const = 0;
};

// The part of UISelectionEntry that doesn't depend on the data type. A Button on the entry's own object that has no
// binding selects the entry.
class UISelectionEntryBase : public UIBase, public IUISelectionEntry
{
public:
	static void Describe(ClassInfo<UISelectionEntryBase> &c);

	static inline DevExtHook<UISelectionEntryBase> updateDataHook{"UISelectionEntry", "UpdateData"};
	static inline DevExtHook<UISelectionEntryBase> updateUIHook{"UISelectionEntry", "UpdateUI"};

	Ref<SceneObject> objectSelected; // the highlight; null: the child named "Chosen", if there is one
	Ref<UISelectionManager> selectionManager;
	float updateUIRepeatRate = 0.5f; // seconds of real time between redraws

	bool IsSelected() const final { return isSelected; }
	// These change only the entry itself; the manager calls them.
	void Select() { SetSelected(true); }
	void Deselect() { SetSelected(false); }
	// Selects the entry through its manager. In the mode SelectSingle a second click deselects it, and a click on an
	// entry that can't be selected, such as an empty slot, deselects the other one.
	void OnClickSelect();

	void ForceUpdate() final; // UpdateData, then UpdateUI
	void Show() override;

protected:
	// Fills the widgets from the data. Called when the data is set and after the language has changed.
	virtual void UpdateData() = 0;
	// Redraws what changes by itself. Called after UpdateData, on showing and periodically, possibly without data.
	virtual void UpdateUI() {}

	void OnCreate() override;
	void OnEnable() override;
	void OnUpdate() override;

private:
	void SetSelected(bool value);
	void Redraw();

	double lastUpdateTime = 0.0;
	unsigned dataLanguage = 0; // LanguageManager::Revision at the last UpdateData; 0 before the first
	bool isSelected = false;
};

// Shows one data item: an inventory slot, a row of a list, a detail view, a nameplate. T is a value, or for what the
// entry doesn't own a Ref or an asset pointer.
template <class T> class UISelectionEntry : public UISelectionEntryBase
{
public:
	using DataType = T;

	const T &Data() const { return data; }
	// Refreshes the entry, even if the value is unchanged.
	void SetData(T value)
	{
		data = std::move(value);
		ForceUpdate();
	}
	// Shows what `other` shows; this is how a detail view follows the selection.
	void Mirror(const UISelectionEntry &other) { SetData(other.data); }

	void SetAnyData(const std::any &value) final
	{
		if (const T *match = std::any_cast<T>(&value))
			SetData(*match);
	}
	std::any GetAnyData() const final { return data; }

private:
	T data{};
};

}
