#pragma once

#include "engine/core/content/ILoadListener.h"
#include "engine/core/object/Describe.h"
#include "engine/visual/scene/Light.h"

namespace Talvaro
{

class Sky;

// The clock of day and night, and the lighting that follows from it. The sun rises at 0 and sets at DayTimeSec; the
// night runs faster. Shared by Sun and SunEntity.
class DayNightCycle : public ILoadListener
{
public:
	// Template values.
	Ref<Light> sun;              // the scene's directional light; default: the one on the same object
	float DayTimeSec = 600.0f;   // from sunrise to sunset, in seconds of game time
	float nightTimeSpeed = 2.0f; // how many times faster the night passes
	float DarkestRGB = 0.5f;     // the lowest ambient level
	float sunIntensityFactor = 1.0f;

	// Set by the cycle.
	bool isDay = true, isNight = false;
	float tempDeltaTime = 0.0f; // seconds since sunrise
	float sunSin = 0.0f;        // the sine of the sun's elevation
	float skyBlendingValue = 0.5f;
	float rgbfloat = 1.0f; // the ambient level

	float NightTimeSec() const { return DayTimeSec / nightTimeSpeed; }
	float AdaySec() const { return DayTimeSec + NightTimeSec(); }
	// In halves of the day: 0 at sunrise, 1 at sunset, below 2.
	float HalvesSinceSunrise() const;

	// Reports durations that are not positive, and replaces them.
	void OnLoaded(const Json &json, Loader &loader) final;

protected:
	template <class T> static void DescribeCycle(ClassInfo<T> &c)
	{
		c.template Fields<&DayNightCycle::sun, &DayNightCycle::DayTimeSec, &DayNightCycle::nightTimeSpeed,
						  &DayNightCycle::DarkestRGB, &DayNightCycle::sunIntensityFactor>();
	}

	// Starts at sunrise, or at sunset if the light was placed below the horizon.
	void StartCycle(const SceneObject &object);
	void SetTime(float seconds); // wraps around at AdaySec
	// Turns the object and the light, and sets the light's intensity, the ambient light and the sky.
	void ApplyLighting(SceneObject &object);

private:
	Ref<Sky> sky;
};

}
