/*
 * Blends up to three time-of-day presets into the atmosphere to draw with. Current finds the
 * active sky, Evaluate mixes its presets, and EvaluateAt adds the change of light and fog below
 * the water surface. Each call computes the result afresh from the fields, so edits to them need
 * no notice.
 */
#include "engine/visual/scene/Sky.h"

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"

namespace Talvaro
{

Atmosphere Atmosphere::Blend(const Atmosphere &a, const Atmosphere &b, float t)
{
	// The values are matched by position, so their order must follow the members' declaration
	// order.
	return {Lerp(a.sunlight, b.sunlight, t),   Lerp(a.skylight, b.skylight, t), Lerp(a.groundLight, b.groundLight, t),
			Lerp(a.zenith, b.zenith, t),       Lerp(a.horizon, b.horizon, t),   Lerp(a.halo, b.halo, t),
			Lerp(a.lamplight, b.lamplight, t), Lerp(a.fog, b.fog, t),           Lerp(a.emission, b.emission, t),
			Lerp(a.stars, b.stars, t)};
}

void SkyPreset::Describe(ClassInfo<SkyPreset> &c)
{
	c.Base<Asset>();
	c.Fields<&SkyPreset::sunlight, &SkyPreset::skylight, &SkyPreset::groundLight, &SkyPreset::zenith,
			 &SkyPreset::horizon, &SkyPreset::halo, &SkyPreset::lamplight, &SkyPreset::fog, &SkyPreset::emission,
			 &SkyPreset::stars>();
}

void Sky::Describe(ClassInfo<Sky> &c)
{
	c.Base<Visual>();
	c.Fields<&Sky::day, &Sky::dusk, &Sky::night, &Sky::blend, &Sky::ambient, &Sky::fog, &Sky::waterColor,
			 &Sky::waterFog>();
}

Atmosphere Sky::Evaluate() const
{
	std::vector<const Atmosphere *> presets;
	for (const SkyPreset *preset : {day, dusk, night})
		if (preset)
			presets.push_back(preset);
	if (presets.empty())
		return {};
	// With three presets, a blend of 0.75 gives position 1.5: halfway between dusk and night. At 1
	// both ends are the last preset.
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
	// The horizon's green serves as the brightness here, so zenith must be computed before horizon
	// is overwritten.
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
