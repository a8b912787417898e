/*
 * Picks a picture by the type of the weapon the local player has available, anew on each update,
 * so no event is needed when the weapon changes. Without a player or an image nothing is touched
 * and the last picture stays.
 */
#include "ui/character/equipment/ImageBasedOnEquippedWeaponType.h"

#include <algorithm>

#include "character/records/CharacterLookups.h"
#include "core/items/IItem.h"
#include "core/items/WeaponType.h"
#include "engine/ui/paint/Picture.h"
#include "ui/framework/lists/UIDataForCharacter.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

void ImageBasedOnEquippedWeaponType::WeaponTypeAndSprite::Describe(ClassInfo<WeaponTypeAndSprite> &c)
{
	c.Fields<&WeaponTypeAndSprite::weaponType, &WeaponTypeAndSprite::sprite>();
}

void ImageBasedOnEquippedWeaponType::Describe(ClassInfo<ImageBasedOnEquippedWeaponType> &c)
{
	c.Base<Component>();
	c.Fields<&ImageBasedOnEquippedWeaponType::image, &ImageBasedOnEquippedWeaponType::defaultSprite,
			 &ImageBasedOnEquippedWeaponType::variesSprites>();
}

void ImageBasedOnEquippedWeaponType::OnCreate()
{
	if (!image)
		image = Get<Image>();
}

void ImageBasedOnEquippedWeaponType::OnUpdate()
{
	BasePlayerCharacterEntity *player = LocalPlayerCharacter();
	if (!image || !player)
		return;
	bool isLeftHand = false;
	// This pointer keeps the record alive while the raw pointers taken from it are in use.
	const Shared<CharacterItem> item = GetAvailableWeapon(*player, isLeftHand);
	const IWeaponItem *weapon = item ? item->GetWeaponItem() : nullptr;
	const WeaponType *key = weapon ? weapon->GetWeaponType() : nullptr;
	// Searches from the back so that the later of two entries wins: with sword, bow, sword it
	// finds the third. The key is tested as well, because a null key would match an entry whose
	// weapon type was left unset.
	const auto found =
		std::ranges::find(variesSprites.rbegin(), variesSprites.rend(), key, &WeaponTypeAndSprite::weaponType);
	image->SetPicture(key && found != variesSprites.rend() ? found->sprite : defaultSprite);
}

}
