/*
 * Decides whether an entity's plate is drawn and writes its titles. UpdateUI makes the decision,
 * switches the canvas and then fills in the values; OnUpdate only refreshes the values while that
 * canvas is enabled. Subclasses extend ValidateToUpdateUI, UpdateValues and UpdateData, and these
 * virtual calls carry their additions through the same path.
 */
#include "ui/framework/nameplates/UIBaseGameEntity.h"

#include "control/base/BasePlayerCharacterController.h"
#include "control/camera/FollowCameraControls.h"
#include "ui/framework/lists/UIDataForCharacter.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

namespace
{

void ShowTitle(const TextRef &label, const UILocaleKeySetting &format, std::string title,
			   std::optional<std::string> &shown)
{
	// An empty optional equals no string, so after UpdateData has reset it even an empty title
	// gets through once and deactivates the label.
	if (shown == title)
		return;
	label.Format(format, EscapeTags(title));
	label.SetActive(!title.empty());
	// The move comes last because the lines above still read the title.
	shown = std::move(title);
}

}

void UIBaseGameEntity::Describe(ClassInfo<UIBaseGameEntity> &c)
{
	c.Base<UISelectionEntryBase>();
	c.Fields<&UIBaseGameEntity::formatKeyTitle, &UIBaseGameEntity::formatKeyTitleB, &UIBaseGameEntity::uiTextTitle,
			 &UIBaseGameEntity::uiTextTitleB, &UIBaseGameEntity::visibility, &UIBaseGameEntity::visibleDistance>();
}

Canvas &UIBaseGameEntity::CacheCanvas()
{
	if (cacheCanvas)
		return *cacheCanvas;
	auto &canvas = GetOrAdd<Canvas>();
	cacheCanvas = &canvas;
	return canvas;
}

void UIBaseGameEntity::Show()
{
	UISelectionEntry::Show();
	UpdateUI(); // showing has enabled the canvas
}

bool UIBaseGameEntity::ValidateToUpdateUI()
{
	return Data() && LocalPlayerCharacter();
}

void UIBaseGameEntity::UpdateValues()
{
	if (uiTextTitle)
		ShowTitle(uiTextTitle, formatKeyTitle, Data() ? Data()->Title() : std::string(), shownTitle);
	if (uiTextTitleB)
		ShowTitle(uiTextTitleB, formatKeyTitleB, Data() ? Data()->TitleB() : std::string(), shownTitleB);
}

void UIBaseGameEntity::UpdateData()
{
	shownTitle = shownTitleB = std::nullopt;
}

void UIBaseGameEntity::UpdateUI()
{
	const bool isVisible = ShouldBeVisible();
	CacheCanvas().SetEnabled(isVisible);
	if (isVisible)
		UpdateValues();
}

void UIBaseGameEntity::OnCreate()
{
	UISelectionEntry::OnCreate();
	// An entity assigned before creation is kept; only a plate on a world canvas without one
	// searches its parents.
	if (!Data() && CacheCanvas().isInWorld)
		SetData(GetInParents<BaseGameEntity>());
}

void UIBaseGameEntity::OnUpdate()
{
	UISelectionEntry::OnUpdate();
	if (CacheCanvas().IsEnabled())
		UpdateValues();
}

bool UIBaseGameEntity::ShouldBeVisible()
{
	if (!ValidateToUpdateUI())
		return false;
	const BaseGameEntity *player = LocalPlayerCharacter();
	// The player's own plate skips the distance and sight tests, but not the validation above.
	if (Data() == player || visibility == Visibility::AlwaysVisible)
		return true;
	if (visibility == Visibility::VisibleWhenSelected)
	{
		const auto *controller = BasePlayerCharacterController::Singleton();
		if (!controller || controller->SelectedEntity() != Data().Get())
			return false;
	}
	// The limit is inclusive: with 30 metres, an entity at exactly 30 passes and one at 30.5
	// doesn't. The camera is asked only about entities in range.
	return Distance(player->Self().Position(), Data()->Self().Position()) <= visibleDistance && IsInSight();
}

bool UIBaseGameEntity::IsInSight()
{
	const auto *controller = BasePlayerCharacterController::Singleton();
	const FollowCameraControls *rig = controller ? controller->CacheGameplayCameraControls() : nullptr;
	// Without a camera rig, or for a frame that isn't in the world, nothing can block the view.
	if (!rig || !CacheCanvas().isInWorld)
		return true;
	// Under an awning the name alone may be hidden, and above a low wall the body.
	const Vector3 above = CacheCanvas().Position();
	// The second point is halfway between plate and entity: heights 2 and 0 give 1. Seeing either
	// point is enough.
	return rig->CanSee(above) || rig->CanSee((above + Data()->Self().Position()) * 0.5f);
}

}
