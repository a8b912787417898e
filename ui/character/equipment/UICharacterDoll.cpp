/*
 * Keeps a still picture of the local player's model up to date. Each update reduces the player and
 * the equipment to a hash, and only a hash that is new and has held for a frame leads to baking
 * the mesh again.
 */
#include "ui/character/equipment/UICharacterDoll.h"

#include "engine/ui/paint/Picture.h"
#include "engine/visual/animation/SkinnedRenderer.h"
#include "engine/visual/shapes/ShapeMesh.h"
#include "ui/framework/lists/UIDataForCharacter.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

namespace
{

std::size_t HashOutfit(BasePlayerCharacterEntity &player)
{
	// Starts from the player, so another character in the same outfit gets its own picture.
	// Multiplying before each addition makes the order count, so swapping the hands changes the
	// hash. Only the data id goes in; a new level alone does not.
	std::size_t hash = player.Identity();
	const auto add = [&](const Shared<CharacterItem> &item)
	{ hash = hash * 1000003 + static_cast<std::uint32_t>(item ? item->dataId : 0); };
	for (const Shared<CharacterItem> &item : player.EquipItems())
		add(item);
	add(player.GetEquipWeapons()->rightHand);
	add(player.GetEquipWeapons()->leftHand);
	return hash;
}

}

void UICharacterDoll::Describe(ClassInfo<UICharacterDoll> &c)
{
	c.Base<Widget>();
	c.Fields<&UICharacterDoll::pitch, &UICharacterDoll::yaw>();
}

void UICharacterDoll::OnUpdate()
{
	BasePlayerCharacterEntity *player = LocalPlayerCharacter();
	if (!player)
		return;
	// The model is dressed after the lists have changed, so the picture waits for a frame.
	const std::size_t outfit = HashOutfit(*player);
	// When the outfit changes from A to B, the first update stores B as seen and stops. The second
	// finds B seen but A shown, stores B as shown and goes on to bake. The third stops at the
	// second test.
	if (std::exchange(seenOutfit, outfit) != outfit || std::exchange(shownOutfit, outfit) == outfit)
		return;
	auto *figure = player->Self().GetInChildren<SkinnedRenderer>(true);
	if (!figure)
		return;
	auto portrait = std::make_shared<Picture>();
	portrait->pitch = pitch;
	portrait->yaw = yaw;
	portrait->mesh = std::make_shared<ShapeMesh>(figure->BakeRestPose());
	SetPicture(std::move(portrait));
}

}
