#pragma once

#include "model/audio/AudioComponent.h"

namespace Talvaro
{

// Binds the Slider on its object to the level of a channel.
class AudioSlider : public AudioComponent
{
public:
	static void Describe(ClassInfo<AudioSlider> &c);

	void OnValueChanged(float level);

protected:
	void OnCreate() override;
	void OnEnable() override;
	void OnUpdate() override; // follows the channel's switch

private:
	bool wasOn = true;
};

// Binds the Toggle on its object to the switch of a channel.
class AudioToggle : public AudioComponent
{
public:
	static void Describe(ClassInfo<AudioToggle> &c);

	void OnValueChanged(bool isOn);

protected:
	void OnCreate() override;
	void OnEnable() override;
};

}
