#pragma once

#include <memory>

#include "engine/ui/widgets/Image.h"

namespace Talvaro
{

// Shows the local player's character as it is dressed: a still picture, made anew when the equipment changes.
class UICharacterDoll : public RawImage
{
public:
	static void Describe(ClassInfo<UICharacterDoll> &c);

	float pitch = 6.0f, yaw = -12.0f; // degrees

protected:
	void OnUpdate() override;

private:
	std::size_t seenOutfit = 0, shownOutfit = 0; // hashes
};

}
