/*
 * Turns the 2D collider components into convex pieces for Box2D. Each MakeState gives
 * ColliderState2D a callback that reads the component's fields, applies the object's scale, fills
 * shape.pieces and returns false if the result can't be used. Tile maps also fill shape.edges with
 * their outline. The setters store a value and then call ShapeChanged. Helpers at the top do the
 * geometry: ear clipping for polygons, run merging and contour tracing for tiles.
 */
#include "engine/physics/collision/Colliders2D.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/physics/dynamics2d/Simulation2D.h"

namespace Talvaro
{

namespace
{

// Box2D can't resolve features smaller than this.
constexpr float minFeatureSize = 0.01f;

ColliderSpace &World2DOf(const Collider &collider)
{
	return collider.App().Get<PhysicsWorld2D>().GetImpl();
}

// Both values are padded with z = 0 to reuse the 3D range checks.
bool IsValid(Vector2 center, Vector2 size)
{
	return IsWithin({center, 0.0f}, MaxPosition) && IsWithin({size, 0.0f}, MaxSize);
}

// Drops z but keeps the signs, so a negative scale mirrors centres and points. Callers that need a
// length take the absolute value themselves.
Vector2 ScaleOf(const Collider &collider)
{
	return Vector2(collider.Self().Scale());
}

b2Vec2 ToBox2D(Vector2 value)
{
	return {value.x, value.y};
}

// Corners run counter-clockwise from the lower left, the winding Box2D uses, so low must not
// exceed high on either axis. The trailing 0 is the rounding radius: sharp corners.
ConvexPiece MakeRectangle(Vector2 low, Vector2 high)
{
	return {{{low.x, low.y}, {high.x, low.y}, {high.x, high.y}, {low.x, high.y}}, 0.0f};
}

float Cross(Vector2 a, Vector2 b)
{
	return a.x * b.y - a.y * b.x;
}

// Shoelace formula: positive for counter-clockwise points, negative for clockwise ones, and 0 for
// an empty list. The unit square from (0, 0) counter-clockwise gives 1.
float SignedArea(const std::vector<Vector2> &points)
{
	float sum = 0.0f;
	for (std::size_t i = 0; i < points.size(); ++i)
		sum += Cross(points[i], points[(i + 1) % points.size()]);
	return sum * 0.5f;
}

// Convex decomposition of a counter-clockwise polygon by ear clipping. A convex polygon within Box2D's vertex limit
// stays in one piece.
std::vector<ConvexPiece> DecomposePolygon(std::vector<Vector2> points)
{
	// Positive where the outline turns left at point i, which is a convex corner of a
	// counter-clockwise polygon. Zero means the point lies on a straight line.
	const auto turnAt = [&](std::size_t i)
	{
		const std::size_t n = points.size();
		return Cross(points[i] - points[(i + n - 1) % n], points[(i + 1) % n] - points[i]);
	};
	// A point on a straight edge also clears this, so such an outline goes through ear clipping
	// even if it looks convex.
	bool isConvex = points.size() <= b2_maxPolygonVertices;
	for (std::size_t i = 0; i < points.size(); ++i)
		isConvex = isConvex && turnAt(i) > 0.0f;
	std::vector<ConvexPiece> pieces;
	const auto add = [&](std::initializer_list<Vector2> list)
	{
		ConvexPiece piece;
		for (const Vector2 point : list)
			piece.points.push_back(ToBox2D(point));
		pieces.push_back(std::move(piece));
	};
	if (isConvex)
	{
		// The lambda takes only a braced list, so an empty piece is added first and then filled
		// from the vector.
		add({});
		for (const Vector2 point : points)
			pieces.back().points.push_back(ToBox2D(point));
		return pieces;
	}
	while (points.size() >= 3)
	{
		const std::size_t n = points.size();
		// The value n stands for "no ear found yet" and also ends the search loop.
		std::size_t ear = n;
		for (std::size_t i = 0; i < n && ear == n; ++i)
		{
			const Vector2 a = points[(i + n - 1) % n], b = points[i], c = points[(i + 1) % n];
			// A reflex or straight corner can't be an ear.
			if (Cross(b - a, c - b) <= 0.0f)
				continue;
			// No other point may lie in the triangle or on its border. Points are compared by
			// value, so a second point at the same place as a corner doesn't block the ear.
			const bool isEar = std::none_of(points.begin(), points.end(),
											[&](Vector2 p)
											{
												return p != a && p != b && p != c && Cross(b - a, p - a) >= 0.0f &&
													   Cross(c - b, p - b) >= 0.0f && Cross(a - c, p - c) >= 0.0f;
											});
			if (isEar)
				ear = i;
		}
		if (ear == n) // self-intersecting, or the remainder is degenerate
			break;
		const Vector2 a = points[(ear + n - 1) % n], b = points[ear], c = points[(ear + 1) % n];
		// The cross product is twice the area, so triangles of 0.00005 or less are left out. Their
		// corner is still erased below, which shortens the outline on every pass and lets the loop
		// end.
		if (Cross(b - a, c - b) > minFeatureSize * minFeatureSize)
			add({a, b, c});
		points.erase(points.begin() + static_cast<std::ptrdiff_t>(ear));
	}
	return pieces;
}

// --- tiles

using Cell = std::pair<int, int>;

// Rows are stored top first, so with three rows y = 0 reads rows[2]. Anything outside the map or
// past the end of a short row is empty, so rows may differ in length.
bool IsSolid(const std::vector<std::string> &rows, int x, int y) // y points up
{
	if (x < 0 || y < 0 || y >= static_cast<int>(rows.size()))
		return false;
	const std::string &row = rows[rows.size() - 1 - static_cast<std::size_t>(y)];
	return x < static_cast<int>(row.size()) && row[static_cast<std::size_t>(x)] != ' ' &&
		   row[static_cast<std::size_t>(x)] != '.';
}

// Greedy meshing: merges solid tiles into horizontal runs, then equal runs of adjacent rows into rectangles.
std::vector<ConvexPiece> MergeTiles(const std::vector<std::string> &rows, Vector2 size)
{
	std::map<std::pair<int, int>, int> open; // x range of a run -> its first row
	std::vector<ConvexPiece> pieces;
	// Runs one row past the top. That row has no tiles, so every run still open is closed there.
	for (int y = 0; y <= static_cast<int>(rows.size()); ++y)
	{
		std::map<std::pair<int, int>, int> next;
		const int width = y < static_cast<int>(rows.size())
							  ? static_cast<int>(rows[rows.size() - 1 - static_cast<std::size_t>(y)].size())
							  : 0;
		for (int x = 0; x < width; ++x)
		{
			if (!IsSolid(rows, x, y))
				continue;
			int end = x;
			while (IsSolid(rows, end, y))
				++end;
			const auto known = open.find({x, end});
			// A run covers x up to but not including end. If the row below had exactly the same
			// range, its first row is carried on. Two rows of "##" give one range {0, 2} starting
			// at row 0, closed at y = 2 as a single 2 x 2 rectangle.
			next[{x, end}] = known == open.end() ? y : known->second;
			x = end;
		}
		for (const auto &[run, start] : open)
			if (const auto continued = next.find(run); continued == next.end() || continued->second != start)
				pieces.push_back(MakeRectangle(Vector2(run.first, start) * size, Vector2(run.second, y) * size));
		open = std::move(next);
	}
	return pieces;
}

// Returns closed loops that contain only the corners. With the solid side on the left, outer
// outlines run counter-clockwise and holes clockwise.
std::vector<std::vector<b2Vec2>> TraceTileOutlines(const std::vector<std::string> &rows, Vector2 size)
{
	// Contour tracing. First collect the directed boundary edges, with the solid tile on their left.
	std::multimap<Cell, Cell> edges;
	for (int y = 0; y < static_cast<int>(rows.size()); ++y)
		for (int x = 0; x < static_cast<int>(rows[rows.size() - 1 - static_cast<std::size_t>(y)].size()); ++x)
		{
			if (!IsSolid(rows, x, y))
				continue;
			if (!IsSolid(rows, x, y - 1))
				edges.emplace(Cell(x, y), Cell(x + 1, y));
			if (!IsSolid(rows, x + 1, y))
				edges.emplace(Cell(x + 1, y), Cell(x + 1, y + 1));
			if (!IsSolid(rows, x, y + 1))
				edges.emplace(Cell(x + 1, y + 1), Cell(x, y + 1));
			if (!IsSolid(rows, x - 1, y))
				edges.emplace(Cell(x, y + 1), Cell(x, y));
		}
	std::vector<std::vector<b2Vec2>> loops;
	while (!edges.empty())
	{
		// The map is sorted, so this is the leftmost, then lowest, remaining point. It must be a
		// corner: on a straight stretch one neighbour in the loop would sort before it.
		const Cell first = edges.begin()->first;
		Cell at = first, incoming{0, 0};
		std::vector<b2Vec2> loop;
		do
		{
			// Where two solid tiles share only a corner, turning left stays on the same tile.
			auto next = edges.find(at);
			for (auto other = next; other != edges.end() && other->first == at; ++other)
			{
				const Cell direction{other->second.first - at.first, other->second.second - at.second};
				// A positive cross product is a left turn: coming in along (1, 0) and leaving
				// along (0, 1) gives 1. On the first step incoming is zero, so the first edge
				// found is kept.
				if (incoming.first * direction.second - incoming.second * direction.first > 0)
					next = other;
			}
			const Cell direction{next->second.first - at.first, next->second.second - at.second};
			// Points are added only where the direction changes, so a wall ten tiles long
			// contributes just its two ends.
			if (direction != incoming)
				loop.push_back({static_cast<float>(at.first) * size.x, static_cast<float>(at.second) * size.y});
			incoming = direction;
			at = next->second;
			// Each edge is used once. Its end has to be read before this, since erasing
			// invalidates the iterator.
			edges.erase(next);
		} while (at != first);
		loops.push_back(std::move(loop));
	}
	return loops;
}

}

// --- box

void BoxCollider2D::Describe(ClassInfo<BoxCollider2D> &c)
{
	c.Base<Collider>();
	c.Fields<&BoxCollider2D::center, &BoxCollider2D::size>();
}

void BoxCollider2D::SetSize(Vector2 value)
{
	if (value == size || !Validate({value, 0.0f}, MaxSize, "size"))
		return;
	size = value;
	ShapeChanged();
}

std::unique_ptr<ColliderState> BoxCollider2D::MakeState() const
{
	return std::make_unique<ColliderState2D>(
		*this,
		[](const Collider &collider, Shape2D &shape)
		{
			// The callback captures nothing and reads the fields when it is called. The cast
			// relies on receiving the collider that made this state.
			const auto &self = static_cast<const BoxCollider2D &>(collider);
			const Vector2 scale = ScaleOf(collider), center = self.center * scale;
			// A flat size is thickened: 2 x 0 at scale 1 becomes half extents of 1 and 0.01.
			const Vector2 halfExtents = glm::max(glm::abs(self.size * scale) * 0.5f, Vector2(minFeatureSize));
			shape.pieces = {MakeRectangle(center - halfExtents, center + halfExtents)};
			return IsValid(center, halfExtents);
		});
}

ColliderSpace &BoxCollider2D::Space() const
{
	return World2DOf(*this);
}

// --- circle

void CircleCollider2D::Describe(ClassInfo<CircleCollider2D> &c)
{
	c.Base<Collider>();
	c.Fields<&CircleCollider2D::center, &CircleCollider2D::radius>();
}

void CircleCollider2D::SetRadius(float value)
{
	if (value == radius || !Validate(Vector3(value), MaxSize, "radius"))
		return;
	radius = value;
	ShapeChanged();
}

std::unique_ptr<ColliderState> CircleCollider2D::MakeState() const
{
	return std::make_unique<ColliderState2D>(
		*this,
		[](const Collider &collider, Shape2D &shape)
		{
			const auto &self = static_cast<const CircleCollider2D &>(collider);
			const Vector2 scale = ScaleOf(collider), center = self.center * scale;
			// A circle stays round under uneven scale by using the larger axis: radius 0.5 at
			// scale (2, -3) gives 1.5.
			const float radius =
				std::max(std::abs(self.radius) * std::max(std::abs(scale.x), std::abs(scale.y)), minFeatureSize);
			shape.pieces = {{{ToBox2D(center)}, radius}};
			return IsValid(center, Vector2(radius));
		});
}

ColliderSpace &CircleCollider2D::Space() const
{
	return World2DOf(*this);
}

// --- capsule

void CapsuleCollider2D::Describe(ClassInfo<CapsuleCollider2D> &c)
{
	c.Base<Collider>();
	c.Fields<&CapsuleCollider2D::center, &CapsuleCollider2D::size>();
}

std::unique_ptr<ColliderState> CapsuleCollider2D::MakeState() const
{
	return std::make_unique<ColliderState2D>(*this,
											 [](const Collider &collider, Shape2D &shape)
											 {
												 const auto &self = static_cast<const CapsuleCollider2D &>(collider);
												 const Vector2 scale = ScaleOf(collider), center = self.center * scale;
												 const Vector2 halfExtents = glm::max(
													 glm::abs(self.size * scale) * 0.5f, Vector2(minFeatureSize));
												 // The shorter side gives the radius and the rest of
												 // the longer side the core line. Size (1, 2) has
												 // half extents (0.5, 1), so the radius is 0.5 and
												 // the line runs from y = -0.5 to 0.5 about the
												 // centre.
												 const float radius = std::min(halfExtents.x, halfExtents.y);
												 const Vector2 line = halfExtents - radius;
												 shape.pieces = {{{ToBox2D(center - line)}, radius}};
												 // Without a core line of useful length, one point
												 // with a radius remains, which is a circle.
												 if (line.x + line.y > minFeatureSize)
													 shape.pieces[0].points.push_back(ToBox2D(center + line));
												 return IsValid(center, halfExtents);
											 });
}

ColliderSpace &CapsuleCollider2D::Space() const
{
	return World2DOf(*this);
}

// --- polygon

void PolygonCollider2D::Describe(ClassInfo<PolygonCollider2D> &c)
{
	c.Base<Collider>();
	c.Fields<&PolygonCollider2D::points>();
}

void PolygonCollider2D::SetPoints(std::vector<Vector2> value)
{
	// One invalid point rejects the whole list and the old points stay.
	for (const Vector2 point : value)
		if (!Validate({point, 0.0f}, MaxSize, "point"))
			return;
	points = std::move(value);
	ShapeChanged();
}

std::unique_ptr<ColliderState> PolygonCollider2D::MakeState() const
{
	return std::make_unique<ColliderState2D>(
		*this,
		[](const Collider &collider, Shape2D &shape)
		{
			const auto &self = static_cast<const PolygonCollider2D &>(collider);
			const Vector2 scale = ScaleOf(collider);
			std::vector<Vector2> outline;
			for (const Vector2 point : self.points)
			{
				const Vector2 scaled = point * scale;
				if (!IsValid(scaled, scaled))
					return false;
				// Drops points that nearly coincide with the last one kept.
				if (outline.empty() || glm::distance(outline.back(), scaled) > minFeatureSize)
					outline.push_back(scaled);
			}
			// The same check across the seam, for example when the list repeats its first point at
			// the end.
			while (outline.size() > 1 && glm::distance(outline.back(), outline.front()) <= minFeatureSize)
				outline.pop_back();
			// Ear clipping needs counter-clockwise order. A clockwise list or a scale that is
			// negative on one axis ends up reversed here.
			if (SignedArea(outline) < 0.0f)
				std::reverse(outline.begin(), outline.end());
			if (SignedArea(outline) < minFeatureSize * minFeatureSize)
				return false; // degenerate: Box2D rejects polygons without area
			shape.pieces = DecomposePolygon(std::move(outline));
			return !shape.pieces.empty();
		});
}

ColliderSpace &PolygonCollider2D::Space() const
{
	return World2DOf(*this);
}

// --- tiles

void TileCollider2D::Describe(ClassInfo<TileCollider2D> &c)
{
	c.Base<Collider>();
	c.Fields<&TileCollider2D::rows, &TileCollider2D::tileSize>();
}

void TileCollider2D::SetRows(std::vector<std::string> value)
{
	rows = std::move(value);
	ShapeChanged();
}

std::unique_ptr<ColliderState> TileCollider2D::MakeState() const
{
	return std::make_unique<ColliderState2D>(*this,
											 [](const Collider &collider, Shape2D &shape)
											 {
												 const auto &self = static_cast<const TileCollider2D &>(collider);
												 const Vector2 size = glm::abs(ScaleOf(collider)) * self.tileSize;
												 // Written as a negation so that NaN is refused too.
												 // The absolute scale above means that a negative
												 // scale doesn't flip the map.
												 if (!(size.x > minFeatureSize && size.y > minFeatureSize) ||
													 !IsValid(size, size))
													 return false;
												 shape.pieces = MergeTiles(self.rows, size);
												 shape.edges = TraceTileOutlines(self.rows, size);
												 return !shape.pieces.empty();
											 });
}

ColliderSpace &TileCollider2D::Space() const
{
	return World2DOf(*this);
}

}
