#include "engine/visual/shapes/Terrain.h"

#include <cmath>

#include <glm/geometric.hpp>

#include "engine/core/object/Describe.h"

namespace Talvaro
{

void TerrainBasin::Describe(ClassInfo<TerrainBasin> &c)
{
	c.Field("center", &TerrainBasin::center);
	c.Field("radii", &TerrainBasin::radii);
}

void TerrainStamp::Describe(ClassInfo<TerrainStamp> &c)
{
	c.Field("center", &TerrainStamp::center);
	c.Field("radii", &TerrainStamp::radii);
	c.Field("height", &TerrainStamp::height);
	c.Field("falloff", &TerrainStamp::falloff);
}

void Terrain::Describe(ClassInfo<Terrain> &c)
{
	c.Base<Asset>();
	c.Field("radius", &Terrain::radius);
	c.Field("hills", &Terrain::hills);
	c.Field("mountains", &Terrain::mountains);
	c.Field("center", &Terrain::center);
	c.Field("basins", &Terrain::basins);
	c.Field("pathWidth", &Terrain::pathWidth);
	c.Field("stamps", &Terrain::stamps);
	c.Field("sides", &Terrain::sides);
	c.Field("stone", &Terrain::stone);
	c.Field("shore", &Terrain::shore);
	c.Field("path", &Terrain::path);
	c.Field("dryGrass", &Terrain::dryGrass);
	c.Field("grass", &Terrain::grass);
	c.Field("moss", &Terrain::moss);
	c.Field("woods", &Terrain::woods);
}

float Terrain::Height(float x, float z) const
{
	const float distance = std::hypot(x - center.x, z - center.y), angle = std::atan2(x - center.x, z - center.y);
	const float lowFrequency = std::sin(x * 0.11f + 0.6f) * std::cos(z * 0.13f),
				highFrequency = std::sin(x * 0.21f + z * 0.17f);
	const float range = std::abs(std::sin(angle * 2.7f + 0.75f));
	const float peak = std::abs(std::sin(angle * 7.1f + distance * 0.006f));
	const float ridge = 1.0f - 0.5f * range - 0.3f * peak + 0.07f * std::sin(angle * 41.0f);
	float bank = 1.0f;
	for (const TerrainBasin &basin : basins)
		bank *= SmoothStep(0.45f, 1.25f,
						   std::hypot((x - basin.center.x) / basin.radii.x, (z - basin.center.y) / basin.radii.y));
	const float hillHeight = SmoothStep(35.0f, 200.0f, distance) * hills * ridge;
	const float mountainHeight = SmoothStep(170.0f, 650.0f, distance) * mountains * ridge * ridge;
	float height = -1.1f + (1.55f + 0.45f * lowFrequency + 0.25f * highFrequency) * bank + hillHeight + mountainHeight;
	for (const TerrainStamp &stamp : stamps)
	{
		const float normalizedDistance =
			std::hypot((x - stamp.center.x) / stamp.radii.x, (z - stamp.center.y) / stamp.radii.y);
		if (normalizedDistance < 1.0f)
			height = Lerp(stamp.height, height, SmoothStep(1.0f - stamp.falloff, 1.0f, normalizedDistance));
	}
	return height;
}

float Terrain::DistanceToPath(Vector3 p) const
{
	if (pathWidth <= 0.0f)
		return 1e6f;
	const float pathX = 0.6f + 2.2f * std::sin(p.z * 0.085f - 0.5f) + 0.02f * p.z;
	return (std::abs(p.x - pathX) + 0.25f * SineNoise(p * 1.3f) + SmoothStep(45.0f, 70.0f, p.z) * 2.0f) / pathWidth;
}

Vector3 Terrain::ColorAt(Vector3 p) const
{
	const auto rgb = [](const Color &c) { return Vector3(c.r, c.g, c.b); };
	Vector3 color = Lerp(rgb(grass), rgb(dryGrass), 0.5f + 0.42f * SineNoise(p * 0.16f) + 0.28f * SineNoise(p * 0.7f));
	color = Lerp(color, rgb(moss), SmoothStep(0.1f, 0.8f, SineNoise(p * 0.09f + 3.0f)));
	color = Lerp(color, rgb(woods), SmoothStep(60.0f, 300.0f, std::hypot(p.x, p.z)));
	color = Lerp(rgb(path), color, SmoothStep(0.75f, 1.35f, DistanceToPath(p)));
	return Lerp(rgb(shore), color, SmoothStep(-0.35f, 0.05f, p.y));
}

ShapeMesh Terrain::Mesh() const
{
	std::vector<Vector4> rows;
	for (float ring = radius; ring > 1.0f; ring *= 0.95f)
		rows.emplace_back(ring, 0.0f, 0.0f, 1.0f);
	rows.emplace_back(0.0f, 0.0f, 0.0f, 1.0f);
	ShapeMesh ground = ShapeMesh::Lathe(rows, sides, false);
	for (ShapeVertex &c : ground.vertices)
	{
		const float x = c.position.x, z = c.position.z;
		c.position.y = Height(x, z);
		c.normal = glm::normalize(
			Vector3(Height(x - 1.0f, z) - Height(x + 1.0f, z), 2.0f, Height(x, z - 1.0f) - Height(x, z + 1.0f)));
		c.color = ColorAt(c.position);
		if (!stamps.empty())
			c.color = Lerp(Vector3(stone.r, stone.g, stone.b), c.color, SmoothStep(0.55f, 0.8f, c.normal.y));
	}
	return ground;
}

}
