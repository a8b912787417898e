#include "engine/visual/scene/Sky.h"

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"

namespace Talvaro
{

Atmosphere Atmosphere::Blend(const Atmosphere &a, const Atmosphere &b, float t)
{
	return {Lerp(a.sunlight, b.sunlight, t),   Lerp(a.skylight, b.skylight, t), Lerp(a.groundLight, b.groundLight, t),
			Lerp(a.zenith, b.zenith, t),       Lerp(a.horizon, b.horizon, t),   Lerp(a.halo, b.halo, t),
			Lerp(a.lamplight, b.lamplight, t), Lerp(a.fog, b.fog, t),           Lerp(a.emission, b.emission, t),
			Lerp(a.stars, b.stars, t)};
}

void SkyPreset::Describe(ClassInfo<SkyPreset> &c)
{
	c.Base<Asset>();
	c.Field("sunlight", &SkyPreset::sunlight);
	c.Field("skylight", &SkyPreset::skylight);
	c.Field("groundLight", &SkyPreset::groundLight);
	c.Field("zenith", &SkyPreset::zenith);
	c.Field("horizon", &SkyPreset::horizon);
	c.Field("halo", &SkyPreset::halo);
	c.Field("lamplight", &SkyPreset::lamplight);
	c.Field("fog", &SkyPreset::fog);
	c.Field("emission", &SkyPreset::emission);
	c.Field("stars", &SkyPreset::stars);
}

void Sky::Describe(ClassInfo<Sky> &c)
{
	c.Base<Visual>();
	c.Field("day", &Sky::day);
	c.Field("dusk", &Sky::dusk);
	c.Field("night", &Sky::night);
	c.Field("blend", &Sky::blend);
	c.Field("ambient", &Sky::ambient);
	c.Field("fog", &Sky::fog);
	c.Field("waterColor", &Sky::waterColor);
	c.Field("waterFog", &Sky::waterFog);
}

Atmosphere Sky::Evaluate() const
{
	std::vector<const Atmosphere *> presets;
	for (const SkyPreset *preset : {day, dusk, night})
		if (preset)
			presets.push_back(preset);
	if (presets.empty())
		return {};
	const float position = Clamp01(blend) * static_cast<float>(presets.size() - 1);
	const std::size_t from = std::min(static_cast<std::size_t>(position), presets.size() - 1);
	Atmosphere atmosphere = Atmosphere::Blend(*presets[from], *presets[std::min(from + 1, presets.size() - 1)],
											  position - static_cast<float>(from));
	atmosphere.fog *= fog;
	return atmosphere;
}

Atmosphere Sky::EvaluateAt(Vector3 eye) const
{
	Atmosphere atmosphere = Evaluate();
	if (waterFog <= 0.0f || eye.y >= 0.0f)
		return atmosphere;
	const Color black{0.0f, 0.0f, 0.0f, 1.0f};
	atmosphere.zenith = Lerp(black, waterColor, atmosphere.horizon.g * 1.1f);
	atmosphere.horizon = Lerp(black, waterColor, atmosphere.horizon.g * 0.9f);
	atmosphere.sunlight = Lerp(atmosphere.sunlight, atmosphere.zenith, 0.6f);
	atmosphere.halo = black;
	atmosphere.stars = 0.0f;
	atmosphere.fog = waterFog;
	return atmosphere;
}

Sky *Sky::Current(Application &app)
{
	for (Visual *visual : app.Get<VisualWorld>().Active())
		if (auto *sky = visual->Type().Cast<Sky>(visual))
			return sky;
	return nullptr;
}

}
