/*
 * Runs the marks over an NPC for the local player. Each frame it compares the NPC's place with
 * that of the player's own character: out of range, or with either missing, both marks go off. In
 * range, the mark turns with the camera, and at a slower pace the NPC's quest queries choose which
 * mark and which look to show. IsShownAt works from the marks left active and the main camera.
 */
#include "world/npcs/NpcQuestIndicator.h"

#include <algorithm>
#include <cmath>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/visual/scene/Camera.h"
#include "session/manager/BaseGameNetworkManager.h"
#include "world/npcs/NpcEntity.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

void NpcQuestIndicator::Describe(ClassInfo<NpcQuestIndicator> &c)
{
	c.Base<Component>();
	c.Fields<&NpcQuestIndicator::haveInProgressQuestIndicator, &NpcQuestIndicator::haveNewQuestIndicator,
			 &NpcQuestIndicator::doneLook, &NpcQuestIndicator::undoneLook, &NpcQuestIndicator::updateWithinRange,
			 &NpcQuestIndicator::updateRepeatRate, &NpcQuestIndicator::npcEntity>();
}

void NpcQuestIndicator::OnCreate()
{
	if (!npcEntity)
		npcEntity = GetInParents<NpcEntity>();
}

void NpcQuestIndicator::OnUpdate()
{
	BasePlayerCharacterEntity *player = BaseGameNetworkManager::OwningCharacter();
	if (!npcEntity || !player || Distance(npcEntity->Position(), player->Position()) > updateWithinRange)
		return ShowMarks(false, false);
	if (const Camera *camera = Camera::Main(App())) // seen from the side, a question mark would look like a new quest
		SetRotation(FromEuler({0.0f, camera->Self().EulerAngles().y, 0.0f}));

	// lastUpdateTime starts at minus infinity, so the first check in range runs at once.
	const double now = App().clock.UnscaledTime();
	if (now - lastUpdateTime < updateRepeatRate)
		return;
	lastUpdateTime = now;
	const bool isInProgress = npcEntity->HaveInProgressQuests(player);
	// HaveNewQuests is also true for a quest under way, so it is asked only when there is none.
	ShowMarks(isInProgress, !isInProgress && npcEntity->HaveNewQuests(player));
	const bool isDone = isInProgress && npcEntity->HaveDoneQuests(player);
	if (doneLook)
		doneLook->SetActive(isDone);
	if (undoneLook)
		undoneLook->SetActive(!isDone);
}

bool NpcQuestIndicator::IsShownAt(Vector2 screenPoint) const
{
	constexpr float height = 0.9f, halfWidth = 0.3f; // metres, of the larger mark
	const Camera *camera = Camera::Main(App());
	const auto isActive = [](const Ref<SceneObject> &mark) { return mark && mark->IsActive(); };
	if (!camera || (!isActive(haveInProgressQuestIndicator) && !isActive(haveNewQuestIndicator)))
		return false;
	const Vector3 foot = camera->WorldToScreen(Position()), top = camera->WorldToScreen(Position() + Up * height);
	const float pixelHeight = top.y - foot.y;
	// An offset of 4 m gives 3 m; one of 6 m would give 4.5 and is held at 3.6.
	const float dissolved = std::min(Length(camera->listenerOffset) * 0.75f, 3.6f); // metres, as in World.glsl
	// The width follows from the height on screen: a mark 90 pixels tall reaches 90 * 0.3 / 0.9 =
	// 30 pixels to either side.
	return foot.z > dissolved && screenPoint.y >= foot.y && screenPoint.y <= top.y &&
		   std::abs(screenPoint.x - foot.x) <= pixelHeight * halfWidth / height;
}

void NpcQuestIndicator::ShowMarks(bool isInProgress, bool isNew) const
{
	if (haveInProgressQuestIndicator)
		haveInProgressQuestIndicator->SetActive(isInProgress);
	if (haveNewQuestIndicator)
		haveNewQuestIndicator->SetActive(isNew);
}

}
