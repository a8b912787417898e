#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/physics/collision/Collider.h"

// 2D collision shapes in the x-y plane. Dimensions are in the object's local space and scale with it; only the rotation
// about z applies.
namespace Talvaro
{

class BoxCollider2D : public Collider
{
public:
	static void Describe(ClassInfo<BoxCollider2D> &c);

	Vector2 Center() const { return center; }
	Vector2 Size() const { return size; }
	void SetSize(Vector2 value);

private:
	std::unique_ptr<ColliderState> MakeState() const override;
	ColliderSpace &Space() const override;

	Vector2 center{0.0f, 0.0f};
	Vector2 size{1.0f, 1.0f};
};

class CircleCollider2D : public Collider
{
public:
	static void Describe(ClassInfo<CircleCollider2D> &c);

	Vector2 Center() const { return center; }
	float Radius() const { return radius; }
	void SetRadius(float value);

private:
	std::unique_ptr<ColliderState> MakeState() const override;
	ColliderSpace &Space() const override;

	Vector2 center{0.0f, 0.0f};
	float radius = 0.5f;
};

// Vertical if taller than wide, otherwise horizontal.
class CapsuleCollider2D : public Collider
{
public:
	static void Describe(ClassInfo<CapsuleCollider2D> &c);

	Vector2 Center() const { return center; }
	Vector2 Size() const { return size; }

private:
	std::unique_ptr<ColliderState> MakeState() const override;
	ColliderSpace &Space() const override;

	Vector2 center{0.0f, 0.0f};
	Vector2 size{1.0f, 2.0f};
};

// A simple polygon: closed and not self-intersecting. It may be concave.
class PolygonCollider2D : public Collider
{
public:
	static void Describe(ClassInfo<PolygonCollider2D> &c);

	const std::vector<Vector2> &Points() const { return points; }
	void SetPoints(std::vector<Vector2> value);

private:
	std::unique_ptr<ColliderState> MakeState() const override;
	ColliderSpace &Space() const override;

	std::vector<Vector2> points;
};

// A tile map given as rows of text, top row first: a space or a dot is empty, any other character solid. The object's
// position is the lower left corner. Bodies collide with the merged outline, so they don't catch on tile seams.
class TileCollider2D : public Collider
{
public:
	static void Describe(ClassInfo<TileCollider2D> &c);

	const std::vector<std::string> &Rows() const { return rows; }
	void SetRows(std::vector<std::string> value);

private:
	std::unique_ptr<ColliderState> MakeState() const override;
	ColliderSpace &Space() const override;

	std::vector<std::string> rows;
	float tileSize = 1.0f;
};

}
