#include "ui/game/hud/UIWorldMap.h"

#include "core/game/GameInstance.h"
#include "engine/ui/layout/LayoutRect.h"
#include "engine/visual/scene/Camera.h"
#include "ui/framework/lists/UIDataForCharacter.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

void UIWorldMap::Describe(ClassInfo<UIWorldMap> &c)
{
	c.Base<UIBase>();
	c.Field("cameraPrefab", &UIWorldMap::cameraPrefab);
	c.Field("flatCameraPrefab", &UIWorldMap::flatCameraPrefab);
	c.Field("homePin", &UIWorldMap::homePin);
	c.Field("homeToken", &UIWorldMap::homeToken);
	c.Field("returnHome", &UIWorldMap::returnHome);
}

void UIWorldMap::OnUpdate()
{
	const BasePlayerCharacterEntity *player = LocalPlayerCharacter();
	const bool isFlat = GameInstance::Singleton()->GetDimensionType() == DimensionType::Dimension2D;
	const Camera *prefab = isFlat ? flatCameraPrefab : cameraPrefab;
	if (!player || !prefab)
		return;
	if (!camera)
		camera = &Instantiate(*prefab);
	if (!isFlat)
		camera->Self().SetPosition(prefab->Position() + Up * player->Position().y);

	const bool hasToken = homeToken && homeToken->IsActiveSelf();
	SetActive(returnHome, hasToken && player->IsServer() && !player->IsDead());
	const bool showsHome = hasToken && player->RespawnMapName() == player->CurrentMapName();
	SetActive(homePin, showsHome);
	if (!homePin || !showsHome)
		return;
	const Vector3 home = camera->WorldToViewport(player->RespawnPosition());
	const Vector2 size = homePin->Parent()->Get<LayoutRect>()->Size();
	homePin->Get<LayoutRect>()->SetOffset({(home.x - 0.5f) * size.x, (home.y - 0.5f) * size.y});
}

void UIWorldMap::OnDisable()
{
	if (camera)
		std::exchange(camera, nullptr)->Self().Destroy();
}

}
