/*
 * Turns a list of parts into one mesh. Build sets the terrain and sends the parts through
 * BuildParts to AddInstance, which gets the geometry from BuildPrimitive, colours it, places it
 * and, with a skeleton, binds it to joints. Nested shapes re-enter Build and share the builder's
 * terrain, clearings, depth and random state. The random seed is fixed, so a fresh builder repeats
 * its result, but inserting a part can shift the random values of later ones.
 */
#include "engine/visual/shapes/Shape.h"

#include <algorithm>
#include <cmath>

#include "engine/core/object/Describe.h"
#include "engine/core/text/Log.h"
#include "engine/visual/animation/SkeletalAnimation.h"
#include "engine/visual/scene/SurfaceMaterial.h"
#include "engine/visual/shapes/ShapeTraits.inl"
#include "engine/visual/terrain/Terrain.h"

namespace Talvaro
{

void ShapePart::Describe(ClassInfo<ShapePart> &c)
{
	c.Fields<&ShapePart::box, &ShapePart::lathe, &ShapePart::extrude, &ShapePart::ribbon, &ShapePart::sphere,
			 &ShapePart::shape, &ShapePart::terrainMesh, &ShapePart::bevel, &ShapePart::thickness,
			 &ShapePart::roughness, &ShapePart::sides, &ShapePart::subdivisions, &ShapePart::open, &ShapePart::lods,
			 &ShapePart::paint, &ShapePart::smoothing, &ShapePart::colorJitter, &ShapePart::emission, &ShapePart::sway,
			 &ShapePart::position, &ShapePart::rotation, &ShapePart::step, &ShapePart::size, &ShapePart::count,
			 &ShapePart::spin, &ShapePart::mirror, &ShapePart::scatter, &ShapePart::onTerrain,
			 &ShapePart::blendWithTerrain, &ShapePart::upNormals, &ShapePart::joint, &ShapePart::extraJoints,
			 &ShapePart::skinMaxHeight, &ShapePart::skinRadius>();
}

void Shape::Describe(ClassInfo<Shape> &c)
{
	c.Base<Asset>();
	c.Fields<&Shape::parts, &Shape::terrain, &Shape::clearings, &Shape::material, &Shape::castsShadows,
			 &Shape::collision, &Shape::blocksCamera, &Shape::stopsMissiles, &Shape::footprint, &Shape::shadeRadius,
			 &Shape::glowRadius, &Shape::coarsestLod>();
}

const ShapeMesh &Shape::Mesh() const
{
	// Built without a skeleton and at full detail. Later edits to parts don't change the cached
	// mesh.
	if (!mesh)
		mesh = ShapeBuilder().Build(*this);
	return *mesh;
}

ShapeMesh ShapeBuilder::Build(const Shape &shape)
{
	if (depth > 12)
	{
		LogError("[Shape] \"{}\" contains itself: the nested copy is skipped", shape.Name());
		return {};
	}
	++depth;
	// A nested shape without a terrain of its own goes on using the outer one and its clearings.
	if (shape.terrain)
	{
		terrain = shape.terrain;
		clearings = shape.clearings;
	}
	ShapeMesh mesh = BuildParts(shape.parts);
	// What the camera can pass behind must fade like foliage, and the shader fades whatever sways.
	if (!shape.blocksCamera)
		for (ShapeVertex &vertex : mesh.vertices)
			vertex.sway = std::max(vertex.sway, 1e-4f);
	--depth;
	return mesh;
}

ShapeMesh ShapeBuilder::BuildCollision(const Shape &shape)
{
	return BuildParts(shape.collision);
}

ShapeMesh ShapeBuilder::BuildParts(const std::vector<ShapePart> &parts)
{
	ShapeMesh mesh;
	for (const ShapePart &part : parts)
		if (static_cast<float>(lod) >= part.lods.x && static_cast<float>(lod) <= part.lods.y)
			for (int side = 0; side <= part.mirror; ++side)
				for (int instance = 0; instance < part.count; ++instance)
					AddInstance(mesh, part, {instance, side == 1});
	return mesh;
}

ShapeMesh ShapeBuilder::BuildPrimitive(const ShapePart &part)
{
	const auto rows = [](const std::vector<PaddedVector> &list)
	{
		std::vector<Vector4> numbers;
		for (const PaddedVector &row : list)
			numbers.push_back(row.numbers);
		return numbers;
	};
	const float bevel = lod > 0 ? 0.0f : part.bevel;
	// The first kind that is set wins, in the order of these checks. terrainMesh without a terrain
	// falls through to the next.
	if (part.shape)
		return Build(*part.shape);
	if (part.terrainMesh && terrain)
		return terrain->Mesh();
	if (!part.lathe.empty())
	{
		std::vector<Vector4> list = rows(part.lathe);
		if (lod > 1 && list.size() > 3)
			list.erase(list.begin() + 1);
		const int minSides = skeleton ? 3 : std::clamp(part.sides, 3, 4); // square roofs stay square
		// Eight sides become 5 at level 1 (16 / 3) and 4 at level 2 (16 / 4).
		return ShapeMesh::Lathe(list, std::max(minSides, part.sides * 2 / (2 + lod)),
								(lod == 0 && skeleton) || !part.open);
	}
	if (part.extrude.size() > 2)
		return ShapeMesh::Extrude(part.extrude, part.thickness, bevel);
	if (part.box)
		return ShapeMesh::Box(*part.box, bevel);
	if (!part.ribbon.empty())
		return ShapeMesh::Ribbon(rows(part.ribbon));
	if (part.sphere > 0.0f)
		return ShapeMesh::Icosphere(part.sphere, std::max(0, part.subdivisions - lod), part.roughness,
									random.Range(0.0f, 9.0f));
	return {};
}

// Applies a vertical gradient, with random brightness per face and per instance.
void ShapeBuilder::ApplyVertexColors(ShapeMesh &mesh, const ShapePart &part)
{
	std::vector<Vector3> colors;
	for (const Color &color : part.paint->colors)
		colors.emplace_back(color.r, color.g, color.b);
	if (colors.empty()) // dyed parts are coloured by the shader
		colors.push_back(One);
	const float colorJitter = lod > 0 ? 0.0f : part.colorJitter,
				instanceJitter = skeleton ? colorJitter : part.colorJitter;
	const float brightness = 1.0f + random.Range(-instanceJitter, instanceJitter);
	const ShapeMesh::Bounds bounds = mesh.ComputeBounds();
	// The small addition avoids dividing by zero when the mesh is flat.
	const float height = bounds.Size().y + 1e-4f;
	// Smooth normals let distant LODs share vertices. The stone and timber of props stay flat.
	const bool isSmooth = lod > 0 && part.ribbon.empty() && (skeleton || part.smoothing >= 0.3f);
	mesh.SmoothNormals(isSmooth ? 1.0f : part.smoothing);
	for (std::size_t i = 0; i < mesh.vertices.size(); ++i)
	{
		ShapeVertex &c = mesh.vertices[i];
		// Vertices come in threes, so i - i % 3 is the triangle's first corner: 7 gives 6, and the
		// whole face gets the same shade.
		const float face = SineNoise(mesh.vertices[i - i % 3].position * 37.0f);
		c.up = (c.position.y - bounds.low.y) / height;
		c.dye = static_cast<int>(part.paint->dye);
		c.color = glm::min(Lerp(colors.front(), colors.back(), c.up) * brightness * (1.0f + colorJitter * face), One);
		c.emission = part.emission;
		c.sway = part.sway * c.up;
	}
}

// Rigid skinning: each vertex is bound to one joint, the nearest of `extraJoints` if one is in range.
void ShapeBuilder::BindToJoints(ShapeMesh &mesh, const ShapePart &part, int joint) const
{
	const auto &joints = skeleton->Joints();
	for (ShapeVertex &c : mesh.vertices)
	{
		c.joint = joint;
		if (c.position.y > joints[joint].position.y + part.skinMaxHeight)
			continue;
		// Starting at skinRadius keeps the main joint unless an extra one is closer than that.
		// With 0.3, extra joints at 0.25 and 0.1 bind the vertex to the second.
		float nearest = part.skinRadius;
		for (const std::string &name : part.extraJoints)
			if (const int other = skeleton->FindJoint(name); other >= 0)
			{
				const float distance = Distance(c.position, joints[other].position);
				if (distance < nearest)
				{
					nearest = distance;
					c.joint = other;
				}
			}
	}
}

void ShapeBuilder::AddInstance(ShapeMesh &target, const ShapePart &part, Instance instance)
{
	ShapeMesh mesh = BuildPrimitive(part);
	const Vector3 extent = mesh.ComputeBounds().Size();
	// Joint-bound parts under 3 cm at level 1, or 6 cm at level 2, are dropped. The size factor
	// isn't applied yet.
	if (lod > 0 && !part.joint.empty() && std::max({extent.x, extent.y, extent.z}) < 0.03f * lod)
		return;
	// The part's emission and sway are applied in this call too, so they have no effect without
	// paint. On a nested shape, paint replaces the colours its own parts set.
	if (part.paint)
		ApplyVertexColors(mesh, part);
	const Vector3 spin(0.0f, part.spin * instance.index, 0.0f);
	// Spin turns the offset about the y axis as well as the part: position (0, 0, 1) with a spin
	// of 90 and a count of 4 makes a ring.
	Vector3 position = FromEuler(spin) * (part.position + part.step * static_cast<float>(instance.index));
	Vector3 rotation = part.rotation + spin, size = Vector3(part.size.numbers);
	if (part.scatter)
	{
		// Drawing the squared radius spreads props evenly by area: for radii 0 to 10, a draw of 50
		// gives 7.07 m, a circle holding half the area.
		const Vector2 radiiSquared = *part.scatter * *part.scatter;
		// If no try finds open ground, the last position is used.
		for (int attempt = 0; attempt < 50; ++attempt)
		{
			position = FromEuler({0.0f, random.Range(0.0f, 360.0f), 0.0f}) *
					   Vector3(0.0f, 0.0f, std::sqrt(random.Range(radiiSquared.x, radiiSquared.y)));
			const bool isOpenGround = !terrain || (terrain->DistanceToPath(position) > 0.15f &&
												   terrain->Height(position.x, position.z) > 0.0f);
			if (isOpenGround &&
				std::ranges::none_of(clearings,
									 [&](const Vector3 &clearing) {
										 return Distance(position, {clearing.x, 0.0f, clearing.y}) < clearing.z;
									 }))
				break;
		}
		rotation.y = random.Range(0.0f, 360.0f);
		size *= random.Range(0.7f, 1.3f);
	}
	// Comes after the scatter loop, whose clearing test compares positions at y = 0.
	if (part.onTerrain && terrain)
		position.y += terrain->Height(position.x, position.z);
	for (ShapeVertex &c : mesh.vertices)
	{
		// Terrain colour at the base, the part's own at 0.4 m, before scaling.
		if (part.blendWithTerrain && terrain)
			c.color = Lerp(terrain->ColorAt(position), c.color, c.position.y * 2.5f);
		if (part.upNormals)
			c.normal = Up;
	}
	if (instance.isMirrored)
	{
		// Reflects the placement and rotation across x = 0 but not the mesh itself, so a lopsided
		// outline isn't flipped.
		position.x = -position.x;
		rotation.y = -rotation.y;
		rotation.z = -rotation.z;
	}
	if (part.joint.empty() || !skeleton)
		return target.Add(mesh, position, FromEuler(rotation), size);

	std::string name = part.joint;
	if (instance.isMirrored && name.back() == 'L')
		name.back() = 'R';
	const int joint = skeleton->FindJoint(name);
	if (joint < 0)
		return LogWarning("[Shape] No joint \"{}\": the part bound to it is skipped", name);
	// A separate mesh lets BindToJoints touch just this part and measure distances to the joints
	// after placement.
	ShapeMesh bound;
	bound.Add(mesh, position + skeleton->Joints()[joint].position, FromEuler(rotation), size);
	BindToJoints(bound, part, joint);
	target.Add(bound, Zero, IdentityRotation, One);
}

}
