/*
 * Computes height, colour, path distance and bareness at a point from formulas, and builds a mesh
 * of the surroundings from the same functions. Height and colour are layered, with later shapes
 * covering earlier ones. Paths are first turned into polylines with bounding boxes, cached at the
 * first query that needs them and shared by the height and path queries. The path data must
 * therefore be complete before then and stay unchanged. In two-dimensional centres and points, the
 * member `y` holds z.
 */
#include "engine/visual/terrain/Terrain.h"

#include <algorithm>
#include <cmath>

#include <glm/common.hpp>
#include <glm/geometric.hpp>
#include <glm/gtc/constants.hpp>

#include "engine/core/object/Describe.h"

namespace Talvaro
{

namespace
{

// Where DistanceToPath saturates, in metres from a path's edge.
constexpr float maxPathDistance = 6.0f;

// Runs from `b` at t = 0 to `c` at t = 1, while `a` and `d` shape the slopes at the ends, so that
// consecutive spans join smoothly.
Vector3 CatmullRom(Vector3 a, Vector3 b, Vector3 c, Vector3 d, float t)
{
	return b + 0.5f * t * (c - a + t * (2.0f * a - 5.0f * b + 4.0f * c - d + t * (3.0f * (b - c) + d - a)));
}

}

void TerrainBasin::Describe(ClassInfo<TerrainBasin> &c)
{
	c.Fields<&TerrainBasin::center, &TerrainBasin::radii>();
}

void TerrainStamp::Describe(ClassInfo<TerrainStamp> &c)
{
	c.Fields<&TerrainStamp::center, &TerrainStamp::radii, &TerrainStamp::falloff, &TerrainStamp::roughness,
			 &TerrainStamp::height, &TerrainStamp::color, &TerrainStamp::isBare>();
}

float TerrainStamp::Weight(float x, float z) const
{
	const float u = (x - center.x) / radii.x, v = (z - center.y) / radii.y, reach = 1.0f + roughness;
	// Points past the roughest outline skip the root and the noise.
	if (u * u + v * v >= reach * reach)
		return 0.0f;
	float distance = std::sqrt(u * u + v * v);
	// The centre offsets the noise, so that equal stamps in different places get different
	// outlines.
	if (roughness > 0.0f)
		distance /= 1.0f + roughness * SineNoise({u * 2.2f + center.x, center.y, v * 2.2f});
	// With a falloff of 0.5, the weight is 1 up to half the radius, 0.5 at three quarters and 0
	// from the outline on.
	return 1.0f - SmoothStep(1.0f - falloff, 1.0f, distance);
}

void TerrainPath::Describe(ClassInfo<TerrainPath> &c)
{
	c.Fields<&TerrainPath::points, &TerrainPath::heights, &TerrainPath::halfWidth, &TerrainPath::banks,
			 &TerrainPath::isTrodden>();
}

void TerrainRim::Describe(ClassInfo<TerrainRim> &c)
{
	c.Fields<&TerrainRim::radius, &TerrainRim::roughness, &TerrainRim::height, &TerrainRim::width>();
}

float TerrainRim::Beyond(float x, float z) const
{
	const Vector3 p(x, 0.0f, z);
	// Measured from the origin, not from the terrain's `center`. Positive noise moves the foot
	// outwards.
	return std::hypot(x, z) - radius - roughness * (0.7f * SineNoise(p * 0.06f) + 0.3f * SineNoise(p * 0.3f));
}

void Terrain::Describe(ClassInfo<Terrain> &c)
{
	c.Base<Asset>();
	c.Fields<&Terrain::radius, &Terrain::innerRadius, &Terrain::level, &Terrain::relief, &Terrain::hills,
			 &Terrain::mountains, &Terrain::center, &Terrain::basins, &Terrain::rim, &Terrain::rockHeight,
			 &Terrain::stamps, &Terrain::paths, &Terrain::sides, &Terrain::shoreHeight, &Terrain::stone,
			 &Terrain::shore, &Terrain::path, &Terrain::dryGrass, &Terrain::grass, &Terrain::moss, &Terrain::woods>();
}

float Terrain::Height(float x, float z) const
{
	const float distance = std::hypot(x - center.x, z - center.y), angle = std::atan2(x - center.x, z - center.y);
	const float lowFrequency = std::sin(x * 0.11f + 0.6f) * std::cos(z * 0.13f),
				highFrequency = std::sin(x * 0.21f + z * 0.17f);
	// The angle jumps by a full turn on one side of the centre. There this sine merely changes
	// sign, which the absolute value hides, and the whole factors 7 and 41 below repeat exactly.
	// Other factors could leave a step in the ground along that line.
	const float range = std::abs(std::sin(angle * 2.5f + 0.75f));
	const float peak = std::abs(std::sin(angle * 7.0f + distance * 0.006f));
	const float ridge = 1.0f - 0.5f * range - 0.3f * peak + 0.07f * std::sin(angle * 41.0f);
	// 1 on open ground, 0 in the middle of a basin. Multiplying lets basins overlap without
	// sinking below `basinLevel`.
	float bank = 1.0f;
	for (const TerrainBasin &basin : basins)
		bank *= SmoothStep(0.45f, 1.25f,
						   std::hypot((x - basin.center.x) / basin.radii.x, (z - basin.center.y) / basin.radii.y));
	constexpr float basinLevel = -1.1f;
	float height = Lerp(basinLevel, level + relief * (0.64f * lowFrequency + 0.36f * highFrequency), bank);
	height += SmoothStep(35.0f, 200.0f, distance) * hills * ridge;
	// Squaring deepens the valleys between mountains: a ridge of 0.5 keeps a quarter of the
	// height.
	height += SmoothStep(170.0f, 650.0f, distance) * mountains * ridge * ridge;

	// Rises from the foot across the rim's width and stays up beyond it.
	if (const float beyond = rim.Beyond(x, z); rim.radius > 0.0f && beyond > 0.0f)
		height += SmoothStep(0.0f, rim.width, beyond) * rim.height *
				  (1.0f + 0.4f * SineNoise(Vector3(x, 0.0f, z) * 0.035f + 2.0f));
	for (const TerrainStamp &stamp : stamps)
		if (stamp.height)
			height += (*stamp.height - height) * stamp.Weight(x, z);
	// Paths come last, so they cut through rim and stamps alike. With a half width of 1 and banks
	// of 3, a point 2.5 metres from the middle is half graded.
	for (const Curve &curve : Curves())
		if (!curve.path->heights.empty())
			if (const auto nearest = curve.Nearest(x, z))
				height =
					Lerp(nearest->y, height, SmoothStep(0.0f, curve.path->banks, nearest->x - curve.path->halfWidth));
	return height;
}

std::optional<float> Terrain::Beyond(float x, float z) const
{
	if (rim.radius > 0.0f)
		return rim.Beyond(x, z) - rim.width / 2.0f;
	// Height above the rock line stands in for a distance here: the sign fits, but the metres are
	// vertical.
	return rockHeight ? std::optional(Height(x, z) - *rockHeight) : std::nullopt;
}

float Terrain::DistanceToPath(Vector3 p) const
{
	float distance = maxPathDistance;
	for (const Curve &curve : Curves())
		if (curve.path->isTrodden)
			if (const auto nearest = curve.Nearest(p.x, p.z))
				distance = std::min(distance, nearest->x - curve.path->halfWidth);
	// The wobble frays the painted edge and the plant-free strip alike, as both use this distance.
	// The saturated value stays exact.
	return distance < maxPathDistance ? distance + 0.25f * SineNoise({p.x * 1.1f, 0.0f, p.z * 1.1f}) : distance;
}

float Terrain::Bareness(Vector3 p) const
{
	float bareness = 0.0f;
	// Overlapping stamps count by the strongest, not by their sum, which could exceed full
	// opacity.
	for (const TerrainStamp &stamp : stamps)
		if (stamp.isBare)
			bareness = std::max(bareness, stamp.Weight(p.x, p.z) * stamp.color.value_or(Color()).a);
	return bareness;
}

Vector3 Terrain::ColorAt(Vector3 p, Vector3 normal) const
{
	const float mottle = SineNoise(p * 0.7f);
	// The order of the layers decides what shows: a path covers a stamp, and stone on steep slopes
	// covers both.
	Vector3 color = Lerp(Rgb(grass), Rgb(dryGrass), 0.5f + 0.42f * SineNoise(p * 0.16f) + 0.28f * mottle);
	color = Lerp(color, Rgb(moss), SmoothStep(0.1f, 0.8f, SineNoise(p * 0.09f + 3.0f)));
	color = Lerp(color, Rgb(woods), SmoothStep(60.0f, 300.0f, std::hypot(p.x, p.z)));
	color = Lerp(Rgb(shore), color, SmoothStep(shoreHeight - 0.3f, shoreHeight, p.y + 0.08f * mottle));
	for (const TerrainStamp &stamp : stamps)
		if (stamp.color)
			if (const float weight = stamp.Weight(p.x, p.z); weight > 0.0f)
				color = Lerp(color, Rgb(*stamp.color) * (1.0f + 0.05f * mottle), weight * stamp.color->a);
	color = Lerp(Rgb(path) * (1.0f + 0.04f * mottle), color, SmoothStep(-0.3f, 0.35f, DistanceToPath(p)));
	// Bands repeat about every 4.2 metres of height, bent by the mottling.
	const float strata = 1.0f + 0.07f * std::sin(p.y * 1.5f + mottle);
	return Lerp(Rgb(stone) * strata, color, SmoothStep(0.66f, 0.78f, normal.y + 0.04f * mottle));
}

ShapeMesh Terrain::Mesh() const
{
	// The innermost ring tucks under the landscape's ground, so that no gap shows between the two.
	constexpr float overlap = 5.0f, tuckDepth = 2.5f;
	std::vector<float> rings;
	// Each ring is 5 percent smaller than the last, a step of 40 metres at a radius of 800 and 5
	// at 100. Shrinking alone would not reach the centre, hence the lower limit.
	for (float ring = radius; ring > std::max(1.0f, innerRadius + 1.0f); ring *= 0.95f)
		rings.push_back(ring);
	if (innerRadius > overlap)
		rings.insert(rings.end(), {innerRadius - 1.0f, innerRadius - overlap});
	else
		rings.push_back(0.0f);

	const auto count = static_cast<std::size_t>(std::max(sides, 3));
	std::vector<ShapeVertex> lattice;
	for (const float ring : rings)
		for (std::size_t side = 0; side < count; ++side)
		{
			const float angle = glm::two_pi<float>() * static_cast<float>(side) / static_cast<float>(count);
			const float x = ring * std::sin(angle), z = ring * std::cos(angle);
			// The normal comes from height differences across 2 metres, hence the 2 as its
			// vertical part.
			ShapeVertex vertex{{x, Height(x, z), z},
							   Normalized({Height(x - 1.0f, z) - Height(x + 1.0f, z), 2.0f,
										   Height(x, z - 1.0f) - Height(x, z + 1.0f)})};
			vertex.color = ColorAt(vertex.position, vertex.normal);
			// Lowered after colouring, since the colour depends on the height.
			if (ring < innerRadius - 1.0f)
				vertex.position.y -= tuckDepth;
			lattice.push_back(vertex);
		}
	ShapeMesh ground;
	// Rings run from the outside in, so `outer + count` is the same side one ring further in. The
	// last ring has no such neighbour and starts no faces.
	for (std::size_t outer = 0; outer + count < lattice.size(); ++outer)
	{
		// Wraps within the ring: with 100 sides, vertex 199 is followed by 100.
		const std::size_t next = outer - outer % count + (outer + 1) % count;
		for (const std::size_t index : {outer, next, next + count, outer, next + count, outer + count})
			ground.vertices.push_back(lattice[index]);
	}
	return ground;
}

std::optional<Vector2> Terrain::Curve::Nearest(float x, float z) const
{
	if (x < low.x || x > high.x || z < low.z || z > high.z)
		return std::nullopt;
	float best = 1e12f, height = 0.0f;
	for (std::size_t i = 1; i < points.size(); ++i)
	{
		const Vector3 &a = points[i - 1], &b = points[i];
		const float alongX = b.x - a.x, alongZ = b.z - a.z, toX = x - a.x, toZ = z - a.z;
		// The nearest point's fraction along the segment: from (0, 0) to (4, 0), the point (3, 2)
		// gives 0.75. The small addend prevents a division by zero where two points coincide.
		const float t =
			std::clamp((toX * alongX + toZ * alongZ) / (alongX * alongX + alongZ * alongZ + 1e-6f), 0.0f, 1.0f);
		const float offX = toX - alongX * t, offZ = toZ - alongZ * t;
		if (const float squared = offX * offX + offZ * offZ; squared < best)
		{
			best = squared;
			height = a.y + (b.y - a.y) * t;
		}
	}
	return Vector2(std::sqrt(best), height);
}

// The curves keep pointers into `paths`, so resizing that vector later could leave them dangling,
// and moved points would go unnoticed.
const std::vector<Terrain::Curve> &Terrain::Curves() const
{
	std::call_once(hasCurves, [this] { curves = MakeCurves(); });
	return curves;
}

std::vector<Terrain::Curve> Terrain::MakeCurves() const
{
	std::vector<Curve> made;
	for (const TerrainPath &source : paths)
	{
		const int last = static_cast<int>(source.points.size()) - 1;
		if (last < 1)
			continue;
		// Clamping repeats the end points, which gives the first and last span the neighbours the
		// spline needs. If `heights` is shorter than `points`, its last entry serves the rest.
		const auto point = [&](int index)
		{
			const auto i = static_cast<std::size_t>(std::clamp(index, 0, last));
			const float height = source.heights.empty() ? 0.0f : source.heights[std::min(i, source.heights.size() - 1)];
			return Vector3(source.points[i].x, height, source.points[i].y);
		};
		constexpr int segmentsPerSpan = 4;
		// The first point is set here and each span adds steps 1 to 4, so joints are not doubled:
		// 3 points yield 9.
		Curve curve{&source, {point(0)}, point(0), point(0)};
		for (int span = 0; span < last; ++span)
			for (int step = 1; step <= segmentsPerSpan; ++step)
			{
				const float t = static_cast<float>(step) / segmentsPerSpan;
				Vector3 p = CatmullRom(point(span - 1), point(span), point(span + 1), point(span + 2), t);
				p.y = Lerp(point(span).y, point(span + 1).y, t); // a spline would overshoot level stretches
				curve.points.push_back(p);
				curve.low = glm::min(curve.low, p);
				curve.high = glm::max(curve.high, p);
			}
		// Outside these bounds a point is past both the banks and `maxPathDistance`, so Nearest
		// can return nothing there without changing a result.
		const float reach = source.halfWidth + std::max(source.banks, maxPathDistance);
		curve.low -= reach;
		curve.high += reach;
		made.push_back(std::move(curve));
	}
	return made;
}
}
