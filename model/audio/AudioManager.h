#pragma once

#include <map>
#include <string>
#include <vector>

#include "engine/core/scene/Component.h"

namespace Talvaro
{

// One volume channel. Its values live in the preferences, which every change saves.
struct AudioSetting
{
	static constexpr const char *KeyVolumeOnPrefix = "SETTING_VOLUME_ON_";
	static constexpr const char *KeyVolumeLevelPrefix = "SETTING_VOLUME_LEVEL_";

	static void Describe(ClassInfo<AudioSetting> &c);

	std::string id;
	float maxVolumeRate = 1.0f; // scales the stored level

	bool IsOn() const;
	void SetIsOn(bool value) const;
	float Level() const; // 0 while the channel is off
	void SetLevel(float value) const;
};

// The player's volume settings; one per peer, kept across scene loads. The channels are independent: the master channel
// scales no other. Whoever plays a sound multiplies its volume by the level of its channel.
class AudioManager : public Component
{
public:
	static void Describe(ClassInfo<AudioManager> &c);
	static AudioManager *Singleton();
	// The level of sound effects, or 1 without an audio manager.
	static float SfxLevel();

	AudioSetting masterVolumeSetting{"MASTER"}, bgmVolumeSetting{"BGM"}, sfxVolumeSetting{"SFX"};
	AudioSetting ambientVolumeSetting{"AMBIENT"};
	std::vector<AudioSetting> otherVolumeSettings;

	const std::map<std::string, AudioSetting> &VolumeSettings() const { return volumeSettings; }
	// An unknown channel is off, has level 0 and ignores changes.
	void SetVolumeIsOn(const std::string &id, bool isOn);
	bool GetVolumeIsOn(const std::string &id) const;
	void SetVolumeLevel(const std::string &id, float level);
	float GetVolumeLevel(const std::string &id) const; // 0 on a peer without graphics

protected:
	void OnCreate() override;

private:
	const AudioSetting *FindSetting(const std::string &id) const;
	void UpdateUiVolume() const;

	std::map<std::string, AudioSetting> volumeSettings;
};

}
