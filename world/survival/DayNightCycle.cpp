#include "world/survival/DayNightCycle.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/core/scene/Application.h"
#include "engine/visual/scene/Sky.h"

namespace Talvaro
{

void DayNightCycle::OnLoaded(const Json &json, Loader &loader)
{
	const auto requirePositive = [&](const char *name, float &value, float replacement)
	{
		if (value > 0.0f)
			return;
		const Json *at = json.Find(name);
		loader.ReportProblem(at ? *at : json, std::string(name) + " must be above 0: the default is used");
		value = replacement;
	};
	requirePositive("DayTimeSec", DayTimeSec, 600.0f);
	requirePositive("nightTimeSpeed", nightTimeSpeed, 2.0f);
}

void DayNightCycle::StartCycle(const SceneObject &object)
{
	if (!sun)
		sun = object.Get<Light>();
	const bool isBelowHorizon = (sun ? sun->Self() : object).Forward().y > 0.0f;
	SetTime(isBelowHorizon ? DayTimeSec : 0.0f);
}

void DayNightCycle::SetTime(float seconds)
{
	tempDeltaTime = std::fmod(std::max(seconds, 0.0f), AdaySec());
	isDay = tempDeltaTime < DayTimeSec;
	isNight = !isDay;
}

float DayNightCycle::HalvesSinceSunrise() const
{
	return isDay ? tempDeltaTime / DayTimeSec : 1.0f + (tempDeltaTime - DayTimeSec) / NightTimeSec();
}

void DayNightCycle::ApplyLighting(SceneObject &object)
{
	constexpr float yaw = -45.0f;
	const float pitch = 180.0f * HalvesSinceSunrise();
	sunSin = std::sin(pitch * std::numbers::pi_v<float> / 180.0f);
	skyBlendingValue = 0.5f - std::tanh(5.0f * sunSin) * 0.5f;
	rgbfloat = std::min(std::max(sunSin + 1.0f, DarkestRGB), 1.0f);

	object.SetEulerAngles({pitch, yaw, 0.0f});
	if (sun)
	{
		sun->SetRotation(object.Rotation());
		sun->intensity = sunIntensityFactor * sunSin;
	}
	if (!sky)
		sky = Sky::Current(object.App());
	if (sky)
	{
		sky->ambient = {rgbfloat, rgbfloat, rgbfloat, 1.0f};
		sky->blend = skyBlendingValue;
	}
}

}
