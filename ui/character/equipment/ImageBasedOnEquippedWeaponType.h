#pragma once

#include <vector>

#include "engine/ui/widgets/Image.h"

namespace Talvaro
{

class WeaponType;

// Gives an image the picture for the type of weapon that the local player would attack with.
class ImageBasedOnEquippedWeaponType : public Component
{
public:
	struct WeaponTypeAndSprite
	{
		WeaponType *weaponType = nullptr;
		Picture *sprite = nullptr;
		static void Describe(ClassInfo<WeaponTypeAndSprite> &c);
	};

	static void Describe(ClassInfo<ImageBasedOnEquippedWeaponType> &c);

	Ref<Image> image; // null: the one on its own object
	Picture *defaultSprite = nullptr;
	std::vector<WeaponTypeAndSprite> variesSprites; // of two for the same key, the later one counts

protected:
	void OnCreate() override;
	void OnUpdate() override;
};

}
