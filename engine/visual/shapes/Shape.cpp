#include "engine/visual/shapes/Shape.h"

#include <algorithm>
#include <cmath>

#include "engine/core/object/Describe.h"
#include "engine/core/text/Log.h"
#include "engine/visual/animation/Motion.h"
#include "engine/visual/scene/SurfaceMaterial.h"
#include "engine/visual/shapes/Land.h"
#include "engine/visual/shapes/ShapeTraits.inl"

namespace Talvaro
{

void ShapePart::Describe(ClassInfo<ShapePart> &c)
{
	c.Field("box", &ShapePart::box);
	c.Field("lathe", &ShapePart::lathe);
	c.Field("outline", &ShapePart::outline);
	c.Field("ribbon", &ShapePart::ribbon);
	c.Field("blob", &ShapePart::blob);
	c.Field("shape", &ShapePart::shape);
	c.Field("ground", &ShapePart::ground);
	c.Field("bevel", &ShapePart::bevel);
	c.Field("thick", &ShapePart::thick);
	c.Field("rough", &ShapePart::rough);
	c.Field("sides", &ShapePart::sides);
	c.Field("detail", &ShapePart::detail);
	c.Field("open", &ShapePart::open);
	c.Field("paint", &ShapePart::paint);
	c.Field("soft", &ShapePart::soft);
	c.Field("vary", &ShapePart::vary);
	c.Field("glow", &ShapePart::glow);
	c.Field("sway", &ShapePart::sway);
	c.Field("at", &ShapePart::at);
	c.Field("turn", &ShapePart::turn);
	c.Field("step", &ShapePart::step);
	c.Field("size", &ShapePart::size);
	c.Field("count", &ShapePart::count);
	c.Field("spin", &ShapePart::spin);
	c.Field("mirror", &ShapePart::mirror);
	c.Field("scatter", &ShapePart::scatter);
	c.Field("onLand", &ShapePart::onLand);
	c.Field("rooted", &ShapePart::rooted);
	c.Field("level", &ShapePart::level);
	c.Field("joint", &ShapePart::joint);
	c.Field("near", &ShapePart::near);
	c.Field("below", &ShapePart::below);
	c.Field("within", &ShapePart::within);
}

void Shape::Describe(ClassInfo<Shape> &c)
{
	c.Base<Asset>();
	c.Field("parts", &Shape::parts);
	c.Field("land", &Shape::land);
	c.Field("clearings", &Shape::clearings);
	c.Field("material", &Shape::material);
	c.Field("castsShadows", &Shape::castsShadows);
}

const ShapeMesh &Shape::Mesh() const
{
	if (!mesh)
		mesh = ShapeMaker().Make(*this);
	return *mesh;
}

ShapeMesh ShapeMaker::Make(const Shape &shape)
{
	ShapeMesh mesh;
	if (depth > 12)
	{
		LogError("[Shape] \"{}\" contains itself: it is left out there", shape.Name());
		return mesh;
	}
	++depth;
	if (shape.land)
	{
		land = shape.land;
		clearings = shape.clearings;
	}
	for (const ShapePart &part : shape.parts)
		for (int side = 0; side <= part.mirror; ++side)
			for (int copy = 0; copy < part.count; ++copy)
				Place(mesh, part, {copy, side == 1});
	--depth;
	return mesh;
}

ShapeMesh ShapeMaker::Build(const ShapePart &part)
{
	const auto rows = [](const std::vector<Numbers> &list)
	{
		std::vector<Vector4> numbers;
		for (const Numbers &row : list)
			numbers.push_back(row.numbers);
		return numbers;
	};
	const float bevel = plain > 0 ? 0.0f : part.bevel;
	if (part.shape)
		return Make(*part.shape);
	if (part.ground && land)
		return land->Mesh();
	if (!part.lathe.empty())
	{
		std::vector<Vector4> list = rows(part.lathe);
		if (plain > 1 && list.size() > 3)
			list.erase(list.begin() + 1);
		return ShapeMesh::Lathe(list, std::max(3, part.sides * 2 / (2 + plain)), plain == 0 || !part.open);
	}
	if (part.outline.size() > 2)
		return ShapeMesh::Outline(part.outline, part.thick, bevel);
	if (part.box)
		return ShapeMesh::Box(*part.box, bevel);
	if (!part.ribbon.empty())
		return ShapeMesh::Ribbon(rows(part.ribbon));
	if (part.blob > 0.0f)
		return ShapeMesh::Blob(part.blob, std::max(0, part.detail - plain), part.rough, random.Range(0.0f, 9.0f));
	return {};
}

// From foot to top in colour. Faces and copies differ a little, as if cut by hand.
void ShapeMaker::PaintIt(ShapeMesh &mesh, const ShapePart &part)
{
	std::vector<Vector3> colours;
	for (const Color &colour : part.paint->colours)
		colours.emplace_back(colour.r, colour.g, colour.b);
	if (colours.empty()) // the wearer brings the colours
		colours.push_back(One);
	const float vary = plain > 0 ? 0.0f : part.vary, whole = 1.0f + random.Range(-vary, vary);
	const ShapeMesh::Bounds bounds = mesh.Measure();
	const float tall = bounds.Size().y + 1e-4f;
	const bool isRound = plain > 0 && part.ribbon.empty(); // round shapes share their corners, so far ones are cheaper
	mesh.Soften(isRound ? 1.0f : part.soft);
	for (std::size_t i = 0; i < mesh.corners.size(); ++i)
	{
		ShapeCorner &c = mesh.corners[i];
		const float face = Bumps(mesh.corners[i - i % 3].position * 37.0f);
		c.up = (c.position.y - bounds.low.y) / tall;
		c.dye = static_cast<int>(part.paint->dye);
		c.colour = glm::min(Lerp(colours.front(), colours.back(), c.up) * whole * (1.0f + vary * face), One);
		c.glow = part.glow;
		c.sway = part.sway * c.up;
	}
}

// Each corner hangs on one joint. Cloth and strings stretch between several.
void ShapeMaker::Hang(ShapeMesh &mesh, const ShapePart &part, int joint) const
{
	const auto &joints = skeleton->Joints();
	for (ShapeCorner &c : mesh.corners)
	{
		c.joint = joint;
		if (c.position.y > joints[joint].at.y + part.below)
			continue;
		float nearest = part.within;
		for (const std::string &name : part.near)
			if (const int other = skeleton->Find(name); other >= 0)
			{
				const float distance = Distance(c.position, joints[other].at);
				if (distance < nearest)
				{
					nearest = distance;
					c.joint = other;
				}
			}
	}
}

void ShapeMaker::Place(ShapeMesh &into, const ShapePart &part, Copy copy)
{
	ShapeMesh mesh = Build(part);
	const Vector3 extent = mesh.Measure().Size();
	if (plain > 0 && !part.joint.empty() && std::max({extent.x, extent.y, extent.z}) < 0.03f * plain)
		return;
	if (part.paint)
		PaintIt(mesh, part);
	const Vector3 spin(0.0f, part.spin * copy.number, 0.0f);
	Vector3 at = FromEuler(spin) * (part.at + part.step * static_cast<float>(copy.number));
	Vector3 turn = part.turn + spin, size = Vector3(part.size.numbers);
	if (part.scatter)
	{
		const Vector2 square = *part.scatter * *part.scatter;
		for (int attempt = 0; attempt < 50; ++attempt)
		{
			at = FromEuler({0.0f, random.Range(0.0f, 360.0f), 0.0f}) *
				 Vector3(0.0f, 0.0f, std::sqrt(random.Range(square.x, square.y)));
			const bool isDry = !land || (land->FromPath(at) > 1.15f && land->Height(at.x, at.z) > 0.0f);
			if (isDry && std::ranges::none_of(clearings,
											  [&](const Vector3 &clearing) {
												  return Distance(at, {clearing.x, 0.0f, clearing.y}) < clearing.z;
											  }))
				break;
		}
		turn.y = random.Range(0.0f, 360.0f);
		size *= random.Range(0.7f, 1.3f);
	}
	if (part.onLand && land)
		at.y += land->Height(at.x, at.z);
	for (ShapeCorner &c : mesh.corners)
	{
		if (part.rooted && land)
			c.colour = Lerp(land->Colour(at), c.colour, c.position.y * 2.5f);
		if (part.level)
			c.normal = Up;
	}
	if (copy.isMirrored)
	{
		at.x = -at.x;
		turn.y = -turn.y;
		turn.z = -turn.z;
	}
	if (part.joint.empty() || !skeleton)
		return into.Add(mesh, at, FromEuler(turn), size);

	std::string name = part.joint;
	if (copy.isMirrored && name.back() == 'L')
		name.back() = 'R';
	const int joint = skeleton->Find(name);
	if (joint < 0)
		return LogWarning("[Shape] No joint \"{}\": the part that hangs on it is left out", name);
	ShapeMesh hung;
	hung.Add(mesh, at + skeleton->Joints()[joint].at, FromEuler(turn), size);
	Hang(hung, part, joint);
	into.Add(hung, Zero, NoRotation, One);
}

}
