#include "engine/visual/scene/Sky.h"

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"

namespace Talvaro
{

Air Air::Mix(const Air &a, const Air &b, float t)
{
	return {Lerp(a.sunlight, b.sunlight, t),   Lerp(a.skylight, b.skylight, t), Lerp(a.bounce, b.bounce, t),
			Lerp(a.zenith, b.zenith, t),       Lerp(a.horizon, b.horizon, t),   Lerp(a.halo, b.halo, t),
			Lerp(a.lamplight, b.lamplight, t), Lerp(a.fog, b.fog, t),           Lerp(a.glow, b.glow, t),
			Lerp(a.stars, b.stars, t)};
}

void SkyLook::Describe(ClassInfo<SkyLook> &c)
{
	c.Base<Asset>();
	c.Field("sunlight", &SkyLook::sunlight);
	c.Field("skylight", &SkyLook::skylight);
	c.Field("bounce", &SkyLook::bounce);
	c.Field("zenith", &SkyLook::zenith);
	c.Field("horizon", &SkyLook::horizon);
	c.Field("halo", &SkyLook::halo);
	c.Field("lamplight", &SkyLook::lamplight);
	c.Field("fog", &SkyLook::fog);
	c.Field("glow", &SkyLook::glow);
	c.Field("stars", &SkyLook::stars);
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
}

Air Sky::Now() const
{
	std::vector<const Air *> looks;
	for (const SkyLook *look : {day, dusk, night})
		if (look)
			looks.push_back(look);
	if (looks.empty())
		return {};
	const float place = Clamp01(blend) * static_cast<float>(looks.size() - 1);
	const std::size_t from = std::min(static_cast<std::size_t>(place), looks.size() - 1);
	Air air = Air::Mix(*looks[from], *looks[std::min(from + 1, looks.size() - 1)], place - static_cast<float>(from));
	air.fog *= fog;
	return air;
}

Sky *Sky::Current(Application &app)
{
	for (Visual *visual : app.Get<VisualWorld>().Shown())
		if (auto *sky = visual->Type().Cast<Sky>(visual))
			return sky;
	return nullptr;
}

}
