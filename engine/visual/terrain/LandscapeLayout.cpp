#include "engine/visual/terrain/LandscapeLayout.h"

#include <algorithm>
#include <array>
#include <cmath>

#include <glm/gtc/constants.hpp>
#include <glm/trigonometric.hpp>

#include "engine/visual/terrain/Terrain.h"

namespace Talvaro
{

namespace
{

constexpr float footprintBucketSize = 8.0f;

// Visits the coordinates of the grid cells that a circle's bounding square touches.
template <class F> void VisitCells(Vector3 center, float radius, float cellSize, F &&visit)
{
	const auto cell = [&](float coordinate) { return static_cast<int>(std::floor(coordinate / cellSize)); };
	for (int z = cell(center.z - radius); z <= cell(center.z + radius); ++z)
		for (int x = cell(center.x - radius); x <= cell(center.x + radius); ++x)
			visit(x, z);
}

float FootprintOf(const PropInstance &prop)
{
	return prop.shape->footprint * prop.size.x;
}

// From 0 at the edge of a patch and outside it to 1 well inside.
float PatchWeight(const ScatterRule &rule, Vector2 point)
{
	if (rule.coverage >= 1.0f)
		return 1.0f;
	const Vector3 p(point.x * 1.6f / rule.patchSize, rule.patchSeed, point.y * 1.6f / rule.patchSize);
	const float noise = 0.7f * SineNoise(p) + 0.45f * SineNoise(Vector3(p.z, p.y, -p.x) * 0.43f + 5.0f);
	const float threshold = 0.5f - rule.coverage;
	return SmoothStep(threshold - 0.1f, threshold + 0.15f, noise);
}

}

LandscapeLayout::LandscapeLayout(const Landscape &landscape)
	: landscape(landscape), cellRadius(static_cast<int>(std::ceil(landscape.terrain->innerRadius / landscape.cellSize)))
{
	SampleTerrain();
	for (const PropPlacement &placement : landscape.props)
		Place(placement);
	std::uint64_t seed = 0;
	for (const ScatterRule &rule : landscape.scatter)
		Scatter(rule, Random(++seed));
}

bool LandscapeLayout::HasCell(int x, int z) const
{
	return (2 * x + 1) * (2 * x + 1) + (2 * z + 1) * (2 * z + 1) < 4 * cellRadius * cellRadius;
}

LandscapeLayout::Sample LandscapeLayout::GroundAt(float x, float z) const
{
	const float u = x / landscape.cellSize, v = z / landscape.cellSize, limit = static_cast<float>(cellRadius) + 0.01f;
	if (std::abs(u) > limit || std::abs(v) > limit)
		return {landscape.terrain->Height(x, z)};
	const int cellX = std::clamp(static_cast<int>(std::floor(u)), -cellRadius, cellRadius - 1);
	const int cellZ = std::clamp(static_cast<int>(std::floor(v)), -cellRadius, cellRadius - 1);
	const float s = u - static_cast<float>(cellX), t = v - static_cast<float>(cellZ);
	// Barycentric interpolation. Cells are split along the diagonal from (0, 0) to (1, 1).
	const Sample &a = grid[IndexOf(cellX, cellZ)], &c = grid[IndexOf(cellX + 1, cellZ + 1)];
	const Sample &b = grid[s > t ? IndexOf(cellX + 1, cellZ) : IndexOf(cellX, cellZ + 1)];
	const auto mix = [&](auto member)
	{ return a.*member * (1.0f - std::max(s, t)) + b.*member * std::abs(s - t) + c.*member * std::min(s, t); };
	return {mix(&Sample::height), Normalized(mix(&Sample::normal)), mix(&Sample::shade), mix(&Sample::glow)};
}

std::optional<PropInstance> LandscapeLayout::TryScatter(const ScatterRule &rule, Vector2 point, Random &random) const
{
	const float choice = random.Value(), chance = random.Value(), yaw = random.Range(0.0f, 360.0f);
	const float scale = random.Value(), stretch = random.Range(0.9f, 1.12f);
	const float brightness = random.Range(0.93f, 1.06f), warmth = random.Range(-0.05f, 0.05f);
	const float distance = std::hypot(point.x - rule.center.x, point.y - rule.center.y);
	if (rule.shapes.empty() || distance < rule.ring.x || distance > rule.ring.y)
		return std::nullopt;
	const float weight = PatchWeight(rule, point);
	if (chance >= weight)
		return std::nullopt;
	const Sample ground = GroundAt(point.x, point.y);
	const float slope = glm::degrees(std::acos(std::min(ground.normal.y, 1.0f)));
	if (ground.height < rule.heights.x || ground.height > rule.heights.y || slope < rule.slopes.x ||
		slope > rule.slopes.y)
		return std::nullopt;

	const std::size_t count = rule.shapes.size();
	const Shape *shape = rule.shapes[std::min(static_cast<std::size_t>(choice * static_cast<float>(count)), count - 1)];
	if (!shape)
		return std::nullopt;
	// Plants are smaller at the edge of their patch.
	const float size = Lerp(rule.size.x, rule.size.y, scale * (0.5f + 0.5f * weight));
	const float height = rule.floats ? 0.0f : ground.height;
	return PropInstance{shape,
						{point.x, height - rule.sink * size, point.y},
						FromEuler({0.0f, yaw, 0.0f}),
						{size, size * stretch, size},
						Vector3(1.0f + warmth, 1.0f, 1.0f - warmth) * brightness};
}

LandscapeLayout::Triangles LandscapeLayout::CollisionGeometry(LandscapePart part) const
{
	if (part == LandscapePart::Bounds)
		return BoundsGeometry();
	Triangles result;
	if (part == LandscapePart::Ground)
	{
		for (int z = -cellRadius; z <= cellRadius; ++z)
			for (int x = -cellRadius; x <= cellRadius; ++x)
			{
				result.vertices.emplace_back(static_cast<float>(x) * landscape.cellSize, grid[IndexOf(x, z)].height,
											 static_cast<float>(z) * landscape.cellSize);
				if (HasCell(x, z))
					for (const std::size_t index : {IndexOf(x, z), IndexOf(x, z + 1), IndexOf(x + 1, z + 1),
													IndexOf(x, z), IndexOf(x + 1, z + 1), IndexOf(x + 1, z)})
						result.indices.push_back(static_cast<std::uint32_t>(index));
			}
		return result;
	}

	std::map<const Shape *, IndexedMesh> hulls;
	const float reach = landscape.terrain->rim.radius > 0.0f
							? landscape.terrain->rim.radius + landscape.terrain->rim.roughness
							: landscape.terrain->innerRadius;
	const auto partOf = [](const Shape &shape)
	{
		return !shape.stopsMissiles ? LandscapePart::Fences
			   : shape.blocksCamera ? LandscapePart::Solids
									: LandscapePart::Trunks;
	};
	for (const PropInstance &prop : props)
	{
		if (prop.shape->collision.empty() || partOf(*prop.shape) != part ||
			std::hypot(prop.position.x, prop.position.z) - FootprintOf(prop) > reach)
			continue;
		const auto [hull, isNew] = hulls.try_emplace(prop.shape);
		if (isNew)
		{
			ShapeMesh mesh = ShapeBuilder().BuildCollision(*prop.shape);
			for (ShapeVertex &vertex : mesh.vertices)
				vertex = {vertex.position, Up}; // welds by position alone
			hull->second = IndexedMesh::Weld(mesh);
		}
		for (const std::uint32_t index : hull->second.indices)
			result.indices.push_back(static_cast<std::uint32_t>(result.vertices.size()) + index);
		for (const ShapeVertex &vertex : hull->second.vertices)
			result.vertices.push_back(prop.position + prop.rotation * (vertex.position * prop.size));
	}
	return result;
}

LandscapeLayout::Triangles LandscapeLayout::BoundsGeometry() const
{
	constexpr float depth = 10.0f, height = 50.0f; // from the ground
	Triangles result;
	const auto beyond = [&](int x, int z)
	{
		return landscape.terrain->Beyond(static_cast<float>(x) * landscape.cellSize,
										 static_cast<float>(z) * landscape.cellSize);
	};
	if (!beyond(0, 0))
		return result;
	// The border enters and leaves half a cell on two of its sides, or misses it. All triangles face the land.
	const auto addWall = [&](const std::array<std::pair<int, int>, 3> &corners)
	{
		std::optional<Vector3> out, in; // where the way round the corners leaves the land, and where it returns
		for (std::size_t i = 0; i < 3; ++i)
		{
			const auto &[x, z] = corners[i];
			const auto &[nextX, nextZ] = corners[(i + 1) % 3];
			const float here = *beyond(x, z), next = *beyond(nextX, nextZ);
			if ((here < 0.0f) == (next < 0.0f))
				continue;
			const float t = here / (here - next);
			const float u = Lerp(static_cast<float>(x), static_cast<float>(nextX), t) * landscape.cellSize;
			const float v = Lerp(static_cast<float>(z), static_cast<float>(nextZ), t) * landscape.cellSize;
			(here < 0.0f ? out : in) = Vector3(u, GroundAt(u, v).height, v);
		}
		if (!out)
			return;
		const auto first = static_cast<std::uint32_t>(result.vertices.size());
		for (const Vector3 &end : {*out, *in})
			result.vertices.insert(result.vertices.end(), {end - Up * depth, end + Up * height});
		result.indices.insert(result.indices.end(), {first, first + 1, first + 2, first + 2, first + 1, first + 3});
	};
	for (int z = -cellRadius; z < cellRadius; ++z)
		for (int x = -cellRadius; x < cellRadius; ++x)
		{
			addWall({{{x, z}, {x, z + 1}, {x + 1, z + 1}}});
			addWall({{{x, z}, {x + 1, z + 1}, {x + 1, z}}});
		}
	return result;
}

void LandscapeLayout::SampleTerrain()
{
	const float cell = landscape.cellSize;
	grid.resize(IndexOf(cellRadius, cellRadius) + 1);
	for (int z = -cellRadius; z <= cellRadius; ++z)
		for (int x = -cellRadius; x <= cellRadius; ++x)
			grid[IndexOf(x, z)].height =
				landscape.terrain->Height(static_cast<float>(x) * cell, static_cast<float>(z) * cell);
	const auto height = [&](int x, int z)
	{ return grid[IndexOf(std::clamp(x, -cellRadius, cellRadius), std::clamp(z, -cellRadius, cellRadius))].height; };
	for (int z = -cellRadius; z <= cellRadius; ++z)
		for (int x = -cellRadius; x <= cellRadius; ++x)
			grid[IndexOf(x, z)].normal =
				Normalized({height(x - 1, z) - height(x + 1, z), 2.0f * cell, height(x, z - 1) - height(x, z + 1)});
}

void LandscapeLayout::Place(const PropPlacement &placement)
{
	if (!placement.shape)
		return;
	const Vector2 step = (placement.to.value_or(placement.at) - placement.at) / static_cast<float>(placement.count);
	const auto positionOf = [&](int index)
	{
		const Vector2 p = placement.at + step * static_cast<float>(index);
		return Vector3(p.x, (placement.y ? *placement.y : GroundAt(p.x, p.y).height) + placement.lift, p.y);
	};
	for (int i = 0; i < placement.count; ++i)
		Add({placement.shape, positionOf(i),
			 LookRotation(positionOf(i + 1) - positionOf(i)) * FromEuler({0.0f, placement.yaw, 0.0f}),
			 Vector3(placement.size.numbers)});
}

void LandscapeLayout::Scatter(const ScatterRule &rule, Random random)
{
	const Vector2 squared = rule.ring * rule.ring;
	const int attempts = static_cast<int>(glm::pi<float>() * (squared.y - squared.x) * rule.density / 100.0f);
	for (int i = 0; i < attempts; ++i)
	{
		const Vector2 direction = random.OnCircle();
		const Vector2 point = rule.center + direction * std::sqrt(random.Range(squared.x, squared.y));
		if (const auto prop = TryScatter(rule, point, random); prop && IsFree(*prop))
			Add(*prop);
	}
}

bool LandscapeLayout::IsFree(const PropInstance &prop) const
{
	const float radius = FootprintOf(prop);
	const auto overlaps = [&](const Vector3 &circle)
	{
		const float x = circle.x - prop.position.x, z = circle.y - prop.position.z, reach = circle.z + radius;
		return x * x + z * z < reach * reach;
	};
	bool isFree = std::ranges::none_of(landscape.clearings, overlaps);
	VisitCells(prop.position, radius, footprintBucketSize,
			   [&](int x, int z)
			   {
				   if (const auto bucket = footprints.find({x, z}); isFree && bucket != footprints.end())
					   isFree = std::ranges::none_of(bucket->second, overlaps);
			   });
	return isFree && landscape.terrain->DistanceToPath(prop.position) > std::min(radius + 0.3f, 5.0f);
}

void LandscapeLayout::Add(const PropInstance &prop)
{
	props.push_back(prop);
	if (const float radius = FootprintOf(prop); radius > 0.0f)
		VisitCells(prop.position, radius, footprintBucketSize,
				   [&](int x, int z) {
					   footprints[{x, z}].emplace_back(prop.position.x, prop.position.z, radius);
				   });
	BakeLighting(prop);
}

void LandscapeLayout::BakeLighting(const PropInstance &prop)
{
	const auto splat = [&](float radius, float Sample::*channel)
	{
		if (radius <= 0.0f)
			return;
		VisitCells(prop.position, radius, landscape.cellSize,
				   [&](int x, int z)
				   {
					   if (std::max(std::abs(x), std::abs(z)) > cellRadius)
						   return;
					   const float distance = std::hypot(static_cast<float>(x) * landscape.cellSize - prop.position.x,
														 static_cast<float>(z) * landscape.cellSize - prop.position.z);
					   float &value = grid[IndexOf(x, z)].*channel;
					   value += (1.0f - value) * 0.8f * (1.0f - SmoothStep(0.15f * radius, radius, distance));
				   });
	};
	splat(prop.shape->shadeRadius * prop.size.x, &Sample::shade);
	splat(prop.shape->glowRadius * prop.size.x, &Sample::glow);
}

std::size_t LandscapeLayout::IndexOf(int x, int z) const
{
	const int index = (z + cellRadius) * (2 * cellRadius + 1) + x + cellRadius;
	return static_cast<std::size_t>(index);
}

}
