#pragma once

#include <string>

#include "ui/framework/lists/UISelectionEntry.h"
#include "ui/framework/widgets/TextWrapper.h"

namespace Talvaro
{

class BaseGameEntity;

// The nameplate or target frame of an entity, with its two titles. A plate on a world canvas finds its entity among its
// parents. It hides by its canvas alone, so that it keeps running and can decide again at every periodic redraw. What
// hides the entity from the camera hides its plate too.
class UIBaseGameEntity : public UISelectionEntry<Ref<BaseGameEntity>>
{
public:
	// The local player's own plate always shows.
	enum class Visibility
	{
		VisibleWhenSelected = 0, // and within visibleDistance
		VisibleWhenNearby = 1,
		AlwaysVisible = 2,
	};

	static void Describe(ClassInfo<UIBaseGameEntity> &c);

	UILocaleKeySetting formatKeyTitle = UIFormatKeys::UI_FORMAT_SIMPLE,
					   formatKeyTitleB = UIFormatKeys::UI_FORMAT_SIMPLE;
	TextRef uiTextTitle, uiTextTitleB; // inactive while their title is empty
	Visibility visibility = Visibility::VisibleWhenSelected;
	float visibleDistance = 30.0f; // metres from the local player

	Canvas &CacheCanvas();
	void Show() override;

protected:
	// False hides the plate whatever its visibility rule.
	virtual bool ValidateToUpdateUI();
	// Writes the values. Called every frame while the plate is visible.
	virtual void UpdateValues();

	void UpdateData() override;
	void UpdateUI() override;
	void OnCreate() override;
	void OnUpdate() override;

private:
	bool ShouldBeVisible();
	bool IsInSight();

	Ref<Canvas> cacheCanvas;
	// What the labels show, so that unchanged titles aren't formatted again.
	std::optional<std::string> shownTitle, shownTitleB;
};

}
