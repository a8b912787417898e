/*
 * Maps a component's channel type to a channel id of the AudioManager and reads that channel's
 * level. Both methods look the manager up on each call, so changed settings take effect at the
 * next query.
 */
#include "model/audio/AudioComponent.h"

#include "engine/core/object/Describe.h"
#include "model/audio/AudioManager.h"

namespace Talvaro
{

void AudioComponent::Describe(ClassInfo<AudioComponent> &c)
{
	c.Base<Component>();
	c.MainField<&AudioComponent::type>();
	c.Fields<&AudioComponent::otherSettingId>();
}

std::string AudioComponent::SettingId() const
{
	const AudioManager *manager = AudioManager::Singleton();
	// Without a manager the type is ignored, and even a Master component returns `otherSettingId`.
	if (!manager)
		return otherSettingId;
	switch (type)
	{
	case AudioComponentSettingType::Master:
		return manager->masterVolumeSetting.id;
	case AudioComponentSettingType::Bgm:
		return manager->bgmVolumeSetting.id;
	case AudioComponentSettingType::Sfx:
		return manager->sfxVolumeSetting.id;
	case AudioComponentSettingType::Ambient:
		return manager->ambientVolumeSetting.id;
	default:
		return otherSettingId;
	}
}

float AudioComponent::VolumeLevel() const
{
	const AudioManager *manager = AudioManager::Singleton();
	// A missing manager gives full volume, but a manager that does not know the id gives 0.
	return manager ? manager->GetVolumeLevel(SettingId()) : 1.0f;
}

}
