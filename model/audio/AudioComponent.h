#pragma once

#include <string>

#include "engine/core/scene/Component.h"

namespace Talvaro
{

enum class AudioComponentSettingType
{
	Master = 0,
	Bgm = 1,
	Sfx = 2,
	Ambient = 3,
	Other = 4,
};

// Base of the components that belong to one channel of the AudioManager.
class AudioComponent : public Component
{
public:
	static void Describe(ClassInfo<AudioComponent> &c);

	AudioComponentSettingType type = AudioComponentSettingType::Master;
	std::string otherSettingId; // the channel of the type Other

	std::string SettingId() const;
	float VolumeLevel() const; // 1 without an audio manager
};

}
