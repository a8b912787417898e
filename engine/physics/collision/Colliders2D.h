#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/physics/collision/Collider.h"

// The shapes of 2D games, in the x-y plane. Sizes are those of the object's own space and grow with its scale; of its
// rotation only the turn about z counts.
namespace Talvaro
{

class BoxCollider2D : public Collider
{
public:
	static void Describe(ClassInfo<BoxCollider2D> &c);

	Vector2 Center() const { return center; }
	void SetCenter(Vector2 value);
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
	void SetCenter(Vector2 value);
	float Radius() const { return radius; }
	void SetRadius(float value);

private:
	std::unique_ptr<ColliderState> MakeState() const override;
	ColliderSpace &Space() const override;

	Vector2 center{0.0f, 0.0f};
	float radius = 0.5f;
};

// Upright when it is higher than wide, else lying; the ends are round.
class CapsuleCollider2D : public Collider
{
public:
	static void Describe(ClassInfo<CapsuleCollider2D> &c);

	Vector2 Center() const { return center; }
	void SetCenter(Vector2 value);
	Vector2 Size() const { return size; }
	void SetSize(Vector2 value);

private:
	std::unique_ptr<ColliderState> MakeState() const override;
	ColliderSpace &Space() const override;

	Vector2 center{0.0f, 0.0f};
	Vector2 size{1.0f, 2.0f};
};

// One closed outline without crossings; it may have dents.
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

// The solid tiles of a map as rows of text, the top row first: a blank or a dot is free, anything else solid. The lower
// left corner of the map is the object's position. Bodies slide along its edges without catching on single tiles.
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
