/*
 * Stores volume channels in the preferences and makes them available by id. OnCreate claims the
 * singleton and copies the configured channels into a map, which the calls by id search. An
 * AudioSetting holds just its id and scale and reads its state from the preferences, so the copies
 * and the named fields agree on it. Changes made through the manager also refresh the volume of
 * the user interface.
 */
#include "model/audio/AudioManager.h"

#include "core/scene/PersistentSingleton.h"
#include "engine/core/object/Describe.h"
#include "engine/platform/Preferences.h"
#include "engine/ui/layout/Ui.h"
#include "engine/visual/audio/SoundSource.h"

namespace Talvaro
{

void AudioSetting::Describe(ClassInfo<AudioSetting> &c)
{
	c.MainField<&AudioSetting::id>();
	c.Fields<&AudioSetting::maxVolumeRate>();
}

bool AudioSetting::IsOn() const
{
	// A channel that was never saved counts as on.
	return Application::Current().Get<Preferences>().GetInt(KeyVolumeOnPrefix + id, 1) != 0;
}

void AudioSetting::SetIsOn(bool value) const
{
	auto &preferences = Application::Current().Get<Preferences>();
	preferences.SetInt(KeyVolumeOnPrefix + id, value ? 1 : 0);
	preferences.Save();
}

float AudioSetting::Level() const
{
	if (!IsOn())
		return 0.0f;
	// Clamped, because the file may have been edited.
	return Clamp01(Application::Current().Get<Preferences>().GetFloat(KeyVolumeLevelPrefix + id, 1.0f)) * maxVolumeRate;
}

void AudioSetting::SetLevel(float value) const
{
	auto &preferences = Application::Current().Get<Preferences>();
	// Stores the value unscaled and unclamped; Level does both when reading. The on switch has its
	// own key, so turning a channel off keeps its level.
	preferences.SetFloat(KeyVolumeLevelPrefix + id, value);
	preferences.Save();
}

void AudioManager::Describe(ClassInfo<AudioManager> &c)
{
	c.Base<Component>();
	c.Fields<&AudioManager::masterVolumeSetting, &AudioManager::bgmVolumeSetting, &AudioManager::sfxVolumeSetting,
			 &AudioManager::ambientVolumeSetting, &AudioManager::otherVolumeSettings>();
}

AudioManager *AudioManager::Singleton()
{
	return PersistentSingleton<AudioManager>::Get();
}

float AudioManager::SfxLevel()
{
	const AudioManager *manager = Singleton();
	// Reads the field directly instead of searching the map, so unlike GetVolumeLevel it does not
	// check for graphics.
	return manager ? manager->sfxVolumeSetting.Level() : 1.0f;
}

void AudioManager::SetVolumeIsOn(const std::string &id, bool isOn)
{
	if (const AudioSetting *setting = FindSetting(id))
		setting->SetIsOn(isOn);
	UpdateUiVolume();
}

bool AudioManager::GetVolumeIsOn(const std::string &id) const
{
	const AudioSetting *setting = FindSetting(id);
	return setting && setting->IsOn();
}

void AudioManager::SetVolumeLevel(const std::string &id, float level)
{
	if (const AudioSetting *setting = FindSetting(id))
		setting->SetLevel(level);
	UpdateUiVolume();
}

float AudioManager::GetVolumeLevel(const std::string &id) const
{
	const AudioSetting *setting = FindSetting(id);
	return setting && App().settings.hasGraphics ? setting->Level() : 0.0f;
}

void AudioManager::OnCreate()
{
	// A manager that fails to claim the singleton keeps an empty map and changes no global audio
	// state.
	if (!PersistentSingleton<AudioManager>::Claim(*this))
		return;
	if (!App().settings.hasGraphics)
		App().Get<AudioSystem>().isPaused = true;
	// The map holds copies, so changing a field's id or scale after this point does not reach the
	// calls by id.
	for (const AudioSetting &setting : {masterVolumeSetting, bgmVolumeSetting, sfxVolumeSetting, ambientVolumeSetting})
		volumeSettings[setting.id] = setting;
	// Added last, so an entry here with the id of a built-in channel replaces that channel in the
	// map.
	for (const AudioSetting &setting : otherVolumeSettings)
		volumeSettings[setting.id] = setting;
	UpdateUiVolume();
}

const AudioSetting *AudioManager::FindSetting(const std::string &id) const
{
	const auto found = volumeSettings.find(id);
	return found != volumeSettings.end() ? &found->second : nullptr;
}

// The engine plays the widgets' sounds and knows no channels.
void AudioManager::UpdateUiVolume() const
{
	if (App().settings.hasGraphics)
		App().Get<Ui>().soundVolume = sfxVolumeSetting.Level();
}

}
