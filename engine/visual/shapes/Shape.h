#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/core/content/Content.h"
#include "engine/core/math/Random.h"
#include "engine/visual/shapes/ShapeMesh.h"

namespace Talvaro
{

class Land;
class Shape;
class Skeleton;
class SurfaceMaterial;

// Colours that a figure's wearer brings along.
enum class Dye
{
	None,
	Cloth,
	Hair,
	Hat,
	Leather,
	Scarf,
	Skin,
	Trousers,
};

// Up to four numbers; in content a list, or one number for the first three. What is left out is 0, 0, 0, 1.
struct Numbers
{
	Vector4 numbers{0.0f, 0.0f, 0.0f, 1.0f};
};

// In content a list of colours from foot to top, or the name of a dye.
struct Paint
{
	std::vector<Color> colours;
	Dye dye = Dye::None;
};

// One form, or another shape, placed once or several times. Lengths in metres, angles in degrees.
struct ShapePart
{
	// The form; one of these.
	std::optional<Vector3> box;
	std::vector<Numbers> lathe;   // radius, height, shift forward, depth as a part of the width; from the foot up
	std::vector<Vector2> outline; // anticlockwise
	std::vector<Numbers> ribbon;  // x, y, z and width
	float blob = 0.0f;            // radius
	Shape *shape = nullptr;
	bool ground = false; // the land itself

	float bevel = 0.0f, thick = 0.1f, rough = 0.0f;
	int sides = 8, detail = 1;
	bool open = false; // a lathe whose ends are hidden

	// The surface.
	std::optional<Paint> paint;
	float soft = 0.0f; // 0: flat faces, 1: round
	float vary = 0.03f;
	float glow = 0.0f, sway = 0.0f;

	// The place. `step` and `spin` add up from copy to copy; `mirror` makes each a second time on the other side.
	Vector3 at = Zero, turn = Zero, step = Zero;
	Numbers size{Vector4(1.0f)};
	int count = 1;
	float spin = 0.0f;
	bool mirror = false;
	std::optional<Vector2> scatter; // between two distances from the middle, anywhere but on paths, clearings and water
	bool onLand = false;
	bool rooted = false; // grows out of the ground's own colour
	bool level = false;  // lit like the ground, whichever way it faces

	// Figures only. Names are written for the left side, "ArmL"; the mirror image hangs on "ArmR".
	std::string joint;
	std::vector<std::string> near; // these take the corners that are close to them: cloth and strings stretch
	float below = 9.0f, within = 0.3f;

	static void Describe(ClassInfo<ShapePart> &c);
};

// A prop, a house or a whole village, made of simple forms.
class Shape : public Asset
{
public:
	static void Describe(ClassInfo<Shape> &c);

	std::vector<ShapePart> parts;
	Land *land = nullptr;           // what parts stand on
	std::vector<Vector3> clearings; // x, z and radius: nothing is scattered there

	SurfaceMaterial *material = nullptr; // for renderers that have none of their own
	bool castsShadows = true;            // grass and ground need none

	// Made at the first call and kept.
	const ShapeMesh &Mesh() const;

private:
	mutable std::optional<ShapeMesh> mesh;
};

// Makes meshes of shapes. A figure's hang on the joints of its kind. Plain ones have fewer corners and lack small
// parts: 0 for near ones, 2 for those far away.
class ShapeMaker
{
public:
	explicit ShapeMaker(const Skeleton *skeleton = nullptr, int plain = 0) : skeleton(skeleton), plain(plain) {}

	ShapeMesh Make(const Shape &shape);

private:
	struct Copy
	{
		int number;
		bool isMirrored;
	};

	ShapeMesh Build(const ShapePart &part);
	void PaintIt(ShapeMesh &mesh, const ShapePart &part);
	void Hang(ShapeMesh &mesh, const ShapePart &part, int joint) const;
	void Place(ShapeMesh &into, const ShapePart &part, Copy copy);

	const Skeleton *skeleton;
	const int plain;
	const Land *land = nullptr;
	std::vector<Vector3> clearings;
	int depth = 0;
	Random random{7};
};

}
