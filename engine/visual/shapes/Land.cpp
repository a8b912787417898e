/*
 * Computes ground height and colour from sums of sines and turns them into a mesh. Height depends
 * on x, z and the fields alone; Mesh drapes a flat disc over it and asks Colour about each corner,
 * which uses FromPath to find the path.
 */
#include "engine/visual/shapes/Land.h"

#include <cmath>

#include <glm/geometric.hpp>

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void Earthwork::Describe(ClassInfo<Earthwork> &c)
{
	c.Field("at", &Earthwork::at);
	c.Field("size", &Earthwork::size);
	c.Field("height", &Earthwork::height);
	c.Field("edge", &Earthwork::edge);
}

void Land::Describe(ClassInfo<Land> &c)
{
	c.Base<Asset>();
	c.Field("radius", &Land::radius);
	c.Field("hills", &Land::hills);
	c.Field("mountains", &Land::mountains);
	c.Field("middle", &Land::middle);
	c.Field("pond", &Land::pond);
	c.Field("pathWidth", &Land::pathWidth);
	c.Field("earthworks", &Land::earthworks);
	c.Field("sides", &Land::sides);
	c.Field("stone", &Land::stone);
	c.Field("shore", &Land::shore);
	c.Field("path", &Land::path);
	c.Field("dryGrass", &Land::dryGrass);
	c.Field("grass", &Land::grass);
	c.Field("moss", &Land::moss);
	c.Field("woods", &Land::woods);
}

float Land::Height(float x, float z) const
{
	const float far = std::hypot(x - middle.x, z - middle.y), angle = std::atan2(x - middle.x, z - middle.y);
	const float broad = std::sin(x * 0.11f + 0.6f) * std::cos(z * 0.13f), fine = std::sin(x * 0.21f + z * 0.17f);
	const float range = std::abs(std::sin(angle * 2.7f + 0.75f));
	const float peak = std::abs(std::sin(angle * 7.1f + far * 0.006f));
	// Ranges from 0.13 to 1.07. Squared for the mountains, it makes the passes far lower than the
	// peaks.
	const float ridge = 1.0f - 0.5f * range - 0.3f * peak + 0.07f * std::sin(angle * 41.0f);
	const float bank =
		pond.z > 0.0f ? SmoothStep(0.45f, 1.25f, std::hypot((x - pond.x) / pond.z, (z - pond.y) / pond.w)) : 1.0f;
	const float rise = SmoothStep(35.0f, 200.0f, far) * hills * ridge;
	const float high = SmoothStep(170.0f, 650.0f, far) * mountains * ridge * ridge;
	// At the pond's middle bank is 0, so the bed starts at -1.1; on the meadow 1.55 lifts the
	// ground to about 0.45.
	float height = -1.1f + (1.55f + 0.45f * broad + 0.25f * fine) * bank + rise + high;
	for (const Earthwork &work : earthworks)
	{
		const float off = std::hypot((x - work.at.x) / work.size.x, (z - work.at.y) / work.size.y);
		// With an edge of 0.5 the inner half is level at work.height, and the rest eases out to
		// the height so far, meeting it without a step.
		if (off < 1.0f)
			height = Lerp(work.height, height, SmoothStep(1.0f - work.edge, 1.0f, off));
	}
	return height;
}

float Land::FromPath(Vector3 p) const
{
	if (pathWidth <= 0.0f)
		return 1e6f;
	const float way = 0.6f + 2.2f * std::sin(p.z * 0.085f - 0.5f) + 0.02f * p.z;
	// Measured along x and divided by pathWidth: 1.5 m off with a width of 2 gives 0.75, before
	// the noise. The last term fades the path out beyond z = 45.
	return (std::abs(p.x - way) + 0.25f * Bumps(p * 1.3f) + SmoothStep(45.0f, 70.0f, p.z) * 2.0f) / pathWidth;
}

Vector3 Land::Colour(Vector3 p) const
{
	const auto plain = [](const Color &c) { return Vector3(c.r, c.g, c.b); };
	Vector3 colour = Lerp(plain(grass), plain(dryGrass), 0.5f + 0.42f * Bumps(p * 0.16f) + 0.28f * Bumps(p * 0.7f));
	colour = Lerp(colour, plain(moss), SmoothStep(0.1f, 0.8f, Bumps(p * 0.09f + 3.0f)));
	colour = Lerp(colour, plain(woods), SmoothStep(60.0f, 300.0f, std::hypot(p.x, p.z)));
	colour = Lerp(plain(path), colour, SmoothStep(0.75f, 1.35f, FromPath(p)));
	return Lerp(plain(shore), colour, SmoothStep(-0.35f, 0.05f, p.y));
}

ShapeMesh Land::Mesh() const
{
	std::vector<Vector4> rows;
	// Each ring is 5% smaller than the one before, so the gaps are 40 m at radius 800 and 0.5 m at
	// 10.
	for (float ring = radius; ring > 1.0f; ring *= 0.95f)
		rows.emplace_back(ring, 0.0f, 0.0f, 1.0f);
	rows.emplace_back(0.0f, 0.0f, 0.0f, 1.0f);
	ShapeMesh ground = ShapeMesh::Lathe(rows, sides, false);
	for (ShapeCorner &c : ground.corners)
	{
		const float x = c.position.x, z = c.position.z;
		c.position.y = Height(x, z);
		c.normal = glm::normalize(
			Vector3(Height(x - 1.0f, z) - Height(x + 1.0f, z), 2.0f, Height(x, z - 1.0f) - Height(x, z + 1.0f)));
		// Needs the new y, which decides where the shore colour goes.
		c.colour = Colour(c.position);
		if (!earthworks.empty())
			c.colour = Lerp(Vector3(stone.r, stone.g, stone.b), c.colour, SmoothStep(0.55f, 0.8f, c.normal.y));
	}
	return ground;
}

}
