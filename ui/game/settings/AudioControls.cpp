/*
 * Ties a slider and a toggle to the level and the on/off switch of one audio channel. Changes by
 * the player go to the AudioManager; enabling a control reads the stored value back without
 * raising the change event. Without a manager, changes are dropped and the channel counts as on.
 */
#include "ui/game/settings/AudioControls.h"

#include "engine/core/object/Describe.h"
#include "engine/ui/widgets/Slider.h"
#include "engine/ui/widgets/Toggle.h"
#include "model/audio/AudioManager.h"

namespace Talvaro
{

void AudioSlider::Describe(ClassInfo<AudioSlider> &c)
{
	c.Base<AudioComponent>();
}

void AudioSlider::OnValueChanged(float level)
{
	if (AudioManager *manager = AudioManager::Singleton())
		manager->SetVolumeLevel(SettingId(), level);
}

void AudioSlider::OnCreate()
{
	auto &slider = GetOrAdd<Slider>();
	slider.SetRange(0.0f, 1.0f);
	slider.onValueChanged.Add(this, &AudioSlider::OnValueChanged);
}

// Silently: storing the shown level would erase that of a channel that is off.
void AudioSlider::OnEnable()
{
	GetOrAdd<Slider>().SetSilently(VolumeLevel());
}

void AudioSlider::OnUpdate()
{
	const AudioManager *manager = AudioManager::Singleton();
	const bool isOn = !manager || manager->GetVolumeIsOn(SettingId());
	GetOrAdd<Slider>().SetInteractable(isOn);
	// Reloads the level only in the frame in which the switch flips, so the slider isn't reset
	// while the player drags it.
	if (std::exchange(wasOn, isOn) != isOn)
		OnEnable();
}

void AudioToggle::Describe(ClassInfo<AudioToggle> &c)
{
	c.Base<AudioComponent>();
}

void AudioToggle::OnValueChanged(bool isOn)
{
	if (AudioManager *manager = AudioManager::Singleton())
		manager->SetVolumeIsOn(SettingId(), isOn);
}

void AudioToggle::OnCreate()
{
	GetOrAdd<Toggle>().onValueChanged.Add(this, &AudioToggle::OnValueChanged);
}

// The switch is read only here; unlike the slider, the toggle doesn't poll for changes made
// elsewhere.
void AudioToggle::OnEnable()
{
	const AudioManager *manager = AudioManager::Singleton();
	GetOrAdd<Toggle>().SetSilently(!manager || manager->GetVolumeIsOn(SettingId()));
}

}
