/*
 * Keeps an image on the picture listed for the local player's class, choosing it anew at every
 * update so that a change of class or player needs no event. While there is no local player, the
 * image keeps what it has.
 */
#include "ui/character/stats/ImageBasedOnPlayingCharacterClass.h"

#include <algorithm>

#include "character/records/CharacterLookups.h"
#include "core/actors/PlayerCharacter.h"
#include "engine/ui/paint/Picture.h"
#include "ui/framework/lists/UIDataForCharacter.h"
#include "world/player/BasePlayerCharacterEntity.h"

namespace Talvaro
{

void ImageBasedOnPlayingCharacterClass::CharacterClassAndSprite::Describe(ClassInfo<CharacterClassAndSprite> &c)
{
	c.Fields<&CharacterClassAndSprite::characterClass, &CharacterClassAndSprite::sprite>();
}

void ImageBasedOnPlayingCharacterClass::Describe(ClassInfo<ImageBasedOnPlayingCharacterClass> &c)
{
	c.Base<Component>();
	c.Fields<&ImageBasedOnPlayingCharacterClass::image, &ImageBasedOnPlayingCharacterClass::defaultSprite,
			 &ImageBasedOnPlayingCharacterClass::variesSprites>();
}

void ImageBasedOnPlayingCharacterClass::OnCreate()
{
	if (!image)
		image = Get<Image>();
}

void ImageBasedOnPlayingCharacterClass::OnUpdate()
{
	BasePlayerCharacterEntity *player = LocalPlayerCharacter();
	if (!image || !player)
		return;
	const auto *key = dynamic_cast<const PlayerCharacter *>(GetDatabase(*player));
	// Searching from the back lets the later entry win: of A, B, A the third is taken.
	const auto found =
		std::ranges::find(variesSprites.rbegin(), variesSprites.rend(), key, &CharacterClassAndSprite::characterClass);
	// Without the key test, a list entry with no class would match a character whose class is
	// unknown.
	image->SetPicture(key && found != variesSprites.rend() ? found->sprite : defaultSprite);
}

}
