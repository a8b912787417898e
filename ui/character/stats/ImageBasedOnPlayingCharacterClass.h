#pragma once

#include <vector>

#include "engine/ui/widgets/Image.h"

namespace Talvaro
{

class PlayerCharacter;

// Gives an image the picture for the local player's class.
class ImageBasedOnPlayingCharacterClass : public Component
{
public:
	struct CharacterClassAndSprite
	{
		PlayerCharacter *characterClass = nullptr;
		Picture *sprite = nullptr;
		static void Describe(ClassInfo<CharacterClassAndSprite> &c);
	};

	static void Describe(ClassInfo<ImageBasedOnPlayingCharacterClass> &c);

	Ref<Image> image; // null: the one on its own object
	Picture *defaultSprite = nullptr;
	std::vector<CharacterClassAndSprite> variesSprites; // of two for the same key, the later one counts

protected:
	void OnCreate() override;
	void OnUpdate() override;
};

}
