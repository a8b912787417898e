#include "engine/physics/dynamics2d/Simulation2D.h"

#include <algorithm>
#include <cmath>

#include <box2d/b2_chain_shape.h>
#include <box2d/b2_circle_shape.h>
#include <box2d/b2_contact.h>
#include <box2d/b2_distance.h>
#include <box2d/b2_fixture.h>
#include <box2d/b2_polygon_shape.h>
#include <glm/trigonometric.hpp>

#include "engine/core/scene/Application.h"
#include "engine/core/scene/Clock.h"
#include "engine/core/text/Log.h"

namespace Talvaro
{

namespace
{

constexpr auto StepTime = static_cast<float>(Clock::PhysicsStep);
const float Friction = 0.6f; // of two colliders together

// Around free bodies, obstacles are kept ready this far beyond what they reach in a step.
constexpr float ReadyMargin = 1.0f;
constexpr std::uint32_t StepsUnused = 100;

// A kinematic collider that comes this far in a step was put there, not moved: it pushes nothing away.
constexpr float LongestPush = 1.0f;

// What overlaps less only touches.
constexpr float Slack = 1.0e-3f;

float AngleOf(const Quaternion &rotation)
{
	return 2.0f * std::atan2(rotation.z, rotation.w);
}

b2Transform PlaceOf(const SceneObject &object)
{
	const Vector3 position = object.Position();
	return b2Transform({position.x, position.y}, b2Rot(AngleOf(object.Rotation())));
}

bool IsUsable(const SceneObject &object)
{
	return IsWithin(object.Position(), LargestPosition) && IsFinite(object.Rotation());
}

Bounds BoundsOf(const Piece &piece)
{
	b2Vec2 low = piece.points[0], high = low;
	for (const b2Vec2 &point : piece.points)
	{
		low = b2Min(low, point);
		high = b2Max(high, point);
	}
	return {{low.x - piece.radius, low.y - piece.radius, 0.0f}, {high.x + piece.radius, high.y + piece.radius, 0.0f}};
}

bool AreApart(const Bounds &a, const Bounds &b)
{
	return a.min.x > b.max.x || a.max.x < b.min.x || a.min.y > b.max.y || a.max.y < b.min.y;
}

bool OverlapPieces(const Piece &one, const Piece &other)
{
	b2Vec2 smaller[b2_maxPolygonVertices];
	const auto count = static_cast<int32>(one.points.size());
	std::copy(one.points.begin(), one.points.end(), smaller);
	if (one.radius + other.radius == 0.0f)
	{
		b2Vec2 middle(0.0f, 0.0f);
		for (const b2Vec2 &point : one.points)
			middle += (1.0f / static_cast<float>(count)) * point;
		for (b2Vec2 &point : smaller)
		{
			b2Vec2 inwards = middle - point;
			inwards.Normalize();
			point += Slack * inwards;
		}
	}
	b2DistanceInput input;
	input.proxyA.Set(smaller, count, std::max(0.0f, one.radius - Slack));
	input.proxyB.Set(other.points.data(), static_cast<int32>(other.points.size()), other.radius);
	input.transformA.SetIdentity();
	input.transformB.SetIdentity();
	input.useRadii = true;
	b2SimplexCache cache;
	cache.count = 0;
	b2DistanceOutput output;
	b2Distance(&output, &cache, &input);
	return output.distance <= 0.0f;
}

}

// --- colliders

FlatState::~FlatState() = default;

bool FlatState::Update(bool isShapeNew)
{
	const SceneObject &object = collider.Self();
	const Vector2 now(object.Scale());
	if (!IsUsable(object))
		return false;
	if (isShapeNew || !isShapeRead || now != scale)
	{
		FlatShape made;
		if (!read(collider, made))
			return false;
		shape = std::move(made);
		scale = now;
		isShapeRead = true;
	}
	place = PlaceOf(object);
	pieces.resize(shape.pieces.size());
	pieceBounds.resize(pieces.size());
	for (std::size_t i = 0; i < pieces.size(); ++i)
	{
		pieces[i].radius = shape.pieces[i].radius;
		pieces[i].points.resize(shape.pieces[i].points.size());
		for (std::size_t k = 0; k < pieces[i].points.size(); ++k)
			pieces[i].points[k] = b2Mul(place, shape.pieces[i].points[k]);
		pieceBounds[i] = BoundsOf(pieces[i]);
		if (i == 0)
			bounds = pieceBounds[0];
		bounds.min = glm::min(bounds.min, pieceBounds[i].min);
		bounds.max = glm::max(bounds.max, pieceBounds[i].max);
	}
	return true;
}

bool FlatState::Overlaps(const ColliderState &value) const
{
	const auto &other = static_cast<const FlatState &>(value);
	for (std::size_t i = 0; i < pieces.size(); ++i)
	{
		if (AreApart(pieceBounds[i], other.bounds))
			continue;
		for (std::size_t k = 0; k < other.pieces.size(); ++k)
			if (!AreApart(pieceBounds[i], other.pieceBounds[k]) && OverlapPieces(pieces[i], other.pieces[k]))
				return true;
	}
	return false;
}

void FlatState::AddFixtures(b2Body &body, const b2Transform &seen)
{
	b2FixtureDef fixture;
	fixture.friction = Friction; // the solver takes the mean, as a root
	fixture.density = 0.0f;      // the mass is the body's own
	fixture.userData.pointer = reinterpret_cast<std::uintptr_t>(this);
	const auto add = [&](const b2Shape &part)
	{
		fixture.shape = &part;
		body.CreateFixture(&fixture);
	};
	const auto addPolygon = [&](const b2Vec2 *points, std::size_t count)
	{
		b2Vec2 moved[b2_maxPolygonVertices];
		for (std::size_t i = 0; i < count; ++i)
			moved[i] = b2Mul(seen, points[i]);
		b2PolygonShape polygon;
		polygon.Set(moved, static_cast<int32>(count));
		add(polygon);
	};
	if (!shape.edges.empty() && body.GetType() != b2_dynamicBody)
	{
		for (std::vector<b2Vec2> loop : shape.edges)
		{
			for (b2Vec2 &point : loop)
				point = b2Mul(seen, point);
			b2ChainShape chain;
			chain.CreateLoop(loop.data(), static_cast<int32>(loop.size()));
			add(chain);
		}
		return;
	}
	for (const Piece &piece : shape.pieces)
	{
		if (piece.radius == 0.0f)
		{
			addPolygon(piece.points.data(), piece.points.size());
			continue;
		}
		for (const b2Vec2 &point : piece.points)
		{
			b2CircleShape circle;
			circle.m_p = b2Mul(seen, point);
			circle.m_radius = piece.radius;
			add(circle);
		}
		if (piece.points.size() == 2)
		{
			b2Vec2 side = piece.points[1] - piece.points[0];
			side.Normalize();
			side = piece.radius * b2Vec2(-side.y, side.x);
			const b2Vec2 corners[] = {piece.points[0] - side, piece.points[1] - side, piece.points[1] + side,
									  piece.points[0] + side};
			addPolygon(corners, 4);
		}
	}
}

Component *PhysicsWorld2D::Inner::FindBody(const Collider &collider) const
{
	for (const SceneObject *object = &collider.Self(); object; object = object->Parent())
		if (auto *body = object->Get<RigidBody2D>(); body && body->state)
			return body;
	return nullptr;
}

void PhysicsWorld2D::Inner::OnUpdated(ColliderState &changed, const Bounds &, std::uint8_t changes)
{
	auto &state = static_cast<FlatState &>(changed);
	constexpr auto layer = static_cast<std::uint8_t>(ObjectChange::Layer);
	if (changes & BodyChange)
	{
		Detach(state);
		if (auto *body = static_cast<RigidBody2D *>(state.body))
		{
			state.attached = body->state.get();
			state.attached->colliders.push_back(&state);
		}
	}
	if (changes & (BodyChange | ShapeChange | layer))
		DropObstacle(state);
	if (state.attached && !state.attached->body.IsKinematic())
	{
		// Parts below the body's own object may move by themselves.
		const bool isPart = &state.collider.Self() != &state.attached->body.Self();
		if (changes & (BodyChange | ShapeChange | layer) || (isPart && !state.attached->isGiving))
			state.attached->isShapeNew = areBodiesNew = true;
	}
}

void PhysicsWorld2D::Inner::OnRemoving(ColliderState &removed)
{
	auto &state = static_cast<FlatState &>(removed);
	Detach(state);
	DropObstacle(state);
}

void PhysicsWorld2D::Inner::Detach(FlatState &state)
{
	if (!state.attached)
		return;
	if (b2Body *solver = state.attached->solver)
		for (b2Fixture *fixture = solver->GetFixtureList(); fixture;)
		{
			b2Fixture *next = fixture->GetNext();
			if (fixture->GetUserData().pointer == reinterpret_cast<std::uintptr_t>(&state))
				solver->DestroyFixture(fixture);
			fixture = next;
		}
	std::erase(state.attached->colliders, &state);
	state.attached->isShapeNew = areBodiesNew = true;
	state.attached = nullptr;
}

// --- obstacles: colliders that no free body owns, in the solver only while a free body is near

void PhysicsWorld2D::Inner::DropObstacle(FlatState &state)
{
	if (!state.obstacle)
		return;
	world.DestroyBody(state.obstacle); // wakes what lay on it
	state.obstacle = nullptr;
	std::erase(obstacles, &state);
}

void PhysicsWorld2D::Inner::PlaceObstacle(FlatState &state)
{
	if (state.obstacle && state.placedAt == step)
		return;
	const bool isNew = !state.obstacle;
	if (isNew)
	{
		b2BodyDef definition;
		definition.type = state.body ? b2_kinematicBody : b2_staticBody;
		state.obstacle = world.CreateBody(&definition);
		state.obstacle->SetTransform(state.place.p, state.place.q.GetAngle());
		state.AddFixtures(*state.obstacle, b2Transform(b2Vec2(0, 0), b2Rot(0)));
		obstacles.push_back(&state);
	}
	if (state.body)
	{
		// It is taken from where it was to where it is during the step, and pushes on its way.
		const b2Vec2 from = state.obstacle->GetPosition(), way = state.place.p - from;
		const bool isMoving = !isNew && way.LengthSquared() > 0.0f && way.LengthSquared() < LongestPush * LongestPush;
		state.obstacle->SetTransform(isMoving ? from : state.place.p, state.place.q.GetAngle());
		state.obstacle->SetLinearVelocity(isMoving ? (1.0f / StepTime) * way : b2Vec2(0, 0));
	}
	else if (state.movedAt > state.placedAt)
		state.obstacle->SetTransform(state.place.p, state.place.q.GetAngle());
	state.placedAt = step;
}

void PhysicsWorld2D::Inner::PlaceObstacles()
{
	for (const BodyState2D *state : bodies)
	{
		if (!state->solver)
			continue;
		const b2Vec2 way = StepTime * state->solver->GetLinearVelocity();
		for (const FlatState *part : state->colliders)
		{
			if (part->isTrigger)
				continue;
			Bounds bounds = part->bounds;
			bounds.min = glm::min(bounds.min, bounds.min + Vector3(way.x, way.y, 0)) - ReadyMargin;
			bounds.max = glm::max(bounds.max, bounds.max + Vector3(way.x, way.y, 0)) + ReadyMargin;
			Visit(bounds, LayersMeeting(part->layer), true, false,
				  [&](ColliderState &other)
				  {
					  auto &flat = static_cast<FlatState &>(other);
					  if (!flat.attached || !flat.attached->solver)
						  PlaceObstacle(flat);
				  });
		}
	}
	for (std::size_t i = obstacles.size(); i > 0; --i)
		if (FlatState &state = *obstacles[i - 1]; state.placedAt + StepsUnused < step)
			DropObstacle(state);
}

// --- bodies

void BodyState2D::ObjectChanged(SceneObject &, ObjectChange change)
{
	if (change == ObjectChange::Place)
		isPlaceNew |= !isGiving;
	else if (change == ObjectChange::Components)
		for (FlatState *collider : colliders)
			world.MarkChanged(*collider, change);
}

void BodyState2D::TakePlace()
{
	EndGlide();
	isPlaceNew = false;
	if (!IsUsable(body.Self()))
	{
		if (!wasRefused)
			LogWarning("[RigidBody2D] \"{}\" was put to no usable place: its body stays where it was",
					   body.DisplayName());
		wasRefused = true;
		return;
	}
	wasRefused = false;
	const b2Transform place = PlaceOf(body.Self());
	const bool hasMoved = (place.p - solver->GetPosition()).LengthSquared() > 1.0e-10f;
	if (!hasMoved && std::abs(place.q.GetAngle() - solver->GetTransform().q.GetAngle()) < 1.0e-5f)
		return;
	solver->SetTransform(place.p, place.q.GetAngle());
	glide.Jump(body.Self());
	if (hasMoved)
		solver->SetAwake(true);
}

void BodyState2D::GivePlace()
{
	SceneObject &object = body.Self();
	const b2Vec2 place = solver->GetPosition();
	if (!IsWithin({place.x, place.y, 0.0f}, LargestPosition))
	{
		LogWarning("[RigidBody2D] \"{}\" left the world: it stops where it was last", body.DisplayName());
		solver->SetLinearVelocity({0, 0});
		if (IsUsable(object))
			solver->SetTransform(PlaceOf(object).p, solver->GetAngle());
		solver->SetAwake(false);
		return;
	}
	const Vector3 position(place.x, place.y, IsFinite(object.Position().z) ? object.Position().z : 0.0f);
	isGiving = true;
	if (body.Frozen() == Freeze::Nothing)
		object.SetPlace(position, FromEuler({0.0f, 0.0f, glm::degrees(solver->GetAngle())}));
	else if (position != object.Position())
		object.SetPosition(position);
	// The colliders follow now, while they know that the body moved them.
	world.Update();
	isGiving = false;
	glide.Step(object);
}

void BodyState2D::BeginGlide(float fraction)
{
	isGiving = true;
	glide.Begin(body.Self(), fraction, body.Frozen() == Freeze::Nothing);
	world.Update();
	isGiving = false;
}

void BodyState2D::EndGlide()
{
	if (!glide.IsOn())
		return;
	isGiving = true;
	glide.End(body.Self(), body.Frozen() == Freeze::Nothing);
	world.Update();
	isGiving = false;
}

PhysicsWorld2D::Inner::Inner(Application &app) : ColliderSpace(app), world(b2Vec2(0.0f, -9.81f))
{
	world.SetContactFilter(this);
	world.SetContactListener(this);

	if (!app.settings.hasGraphics)
		return;
	app.AddWork(FramePart::Input,
				[this]
				{
					for (BodyState2D *state : bodies)
						state->EndGlide();
				});
	app.AddWork(FramePart::Frame,
				[this]
				{
					for (BodyState2D *state : bodies)
						if (state->solver && state->solver->IsAwake())
							state->BeginGlide(this->app.clock.StepFraction());
				});
}

void PhysicsWorld2D::Inner::AddBody(RigidBody2D &body)
{
	body.state = std::make_unique<BodyState2D>(body, *this);
	bodies.push_back(body.state.get());
	body.Self().Watch(*body.state);
	MarkBodyChanged(body.Self());
	areBodiesNew = true;
}

void PhysicsWorld2D::Inner::RemoveBody(RigidBody2D &body)
{
	BodyState2D &state = *body.state;
	state.EndGlide();
	body.Self().Unwatch(state);
	while (!state.colliders.empty())
	{
		FlatState &collider = *state.colliders.back();
		Detach(collider);
		collider.body = nullptr;
	}
	DropSolver(state);
	MarkBodyChanged(body.Self());
	std::erase(bodies, &state);
	body.state = nullptr;
}

void PhysicsWorld2D::Inner::ChangeKind(BodyState2D &state)
{
	if (state.body.IsKinematic())
		DropSolver(state);
	state.isShapeNew = areBodiesNew = true;
	for (FlatState *collider : state.colliders)
		MarkShapeChanged(*collider);
}

void PhysicsWorld2D::Inner::DropSolver(BodyState2D &state)
{
	if (!state.solver)
		return;
	world.DestroyBody(state.solver);
	state.solver = nullptr;
	state.body.velocity = {0.0f, 0.0f};
	state.body.angularVelocity = 0.0f;
	--freeCount;
}

b2Body *PhysicsWorld2D::Inner::SolverOf(const RigidBody2D &body)
{
	if (!body.state || body.IsKinematic())
		return nullptr;
	Update();
	UpdateBodies();
	if (body.state->solver && body.state->isPlaceNew)
		body.state->TakePlace();
	return body.state->solver;
}

void PhysicsWorld2D::Inner::UpdateBodies()
{
	if (!areBodiesNew)
		return;
	areBodiesNew = false;
	for (BodyState2D *state : bodies)
		if (state->isShapeNew && !state->body.IsKinematic())
			RebuildShape(*state);
}

void PhysicsWorld2D::Inner::RebuildShape(BodyState2D &state)
{
	state.EndGlide();
	const SceneObject &object = state.body.Self();
	if (!IsUsable(object))
		return; // until it is put somewhere
	state.isShapeNew = state.isPlaceNew = false;
	const b2Transform place = PlaceOf(object);
	if (!state.solver)
	{
		b2BodyDef definition;
		definition.type = b2_dynamicBody;
		definition.linearVelocity = {state.body.velocity.x, state.body.velocity.y};
		definition.angularVelocity = glm::radians(state.body.angularVelocity);
		state.solver = world.CreateBody(&definition);
		++freeCount;
	}
	while (b2Fixture *fixture = state.solver->GetFixtureList())
		state.solver->DestroyFixture(fixture);
	state.solver->SetTransform(place.p, place.q.GetAngle());
	for (FlatState *collider : state.colliders)
		if (!collider->isTrigger && collider->isSound)
			collider->AddFixtures(*state.solver, b2MulT(place, collider->place));
	ApplySettings(state);
}

void PhysicsWorld2D::Inner::ApplySettings(BodyState2D &state)
{
	if (!state.solver)
		return;
	const RigidBody2D &body = state.body;
	b2Body &solver = *state.solver;
	const bool isHeld = body.Frozen() == Freeze::Everything;
	if ((solver.GetType() == b2_staticBody) != isHeld)
		solver.SetType(isHeld ? b2_staticBody : b2_dynamicBody);
	solver.SetFixedRotation(body.Frozen() != Freeze::Nothing);
	solver.SetGravityScale(body.GravityScale());
	if (isHeld)
		return;
	// Spread over the shapes as if they were of one stuff.
	b2MassData whole{0.0f, b2Vec2(0.0f, 0.0f), 0.0f};
	for (const b2Fixture *fixture = solver.GetFixtureList(); fixture; fixture = fixture->GetNext())
	{
		b2MassData part;
		fixture->GetShape()->ComputeMass(&part, 1.0f);
		whole.mass += part.mass;
		whole.center += part.mass * part.center;
		whole.I += part.I;
	}
	b2MassData mass{body.Mass(), b2Vec2(0.0f, 0.0f), 0.0f};
	float inertia = 0.0f;
	if (whole.mass > 0.0f)
	{
		mass.center = (1.0f / whole.mass) * whole.center;
		inertia = (whole.I / whole.mass - b2Dot(mass.center, mass.center)) * body.Mass();
	}
	// The solver takes the part that comes from the distance off again, and must not end below zero.
	const float fromDistance = mass.mass * b2Dot(mass.center, mass.center);
	mass.I = fromDistance + std::max(inertia, 1.0e-3f * (mass.mass + fromDistance));
	solver.SetMassData(&mass);
}

// --- the step

bool PhysicsWorld2D::Inner::ShouldCollide(b2Fixture *one, b2Fixture *other)
{
	const auto *a = reinterpret_cast<const FlatState *>(one->GetUserData().pointer);
	const auto *b = reinterpret_cast<const FlatState *>(other->GetUserData().pointer);
	return LayersMeet(a->layer, b->layer);
}

void PhysicsWorld2D::Inner::PostSolve(b2Contact *contact, const b2ContactImpulse *impulse)
{
	auto *one = reinterpret_cast<FlatState *>(contact->GetFixtureA()->GetUserData().pointer);
	auto *other = reinterpret_cast<FlatState *>(contact->GetFixtureB()->GetUserData().pointer);
	if (one->collisionHearers.empty() && other->collisionHearers.empty())
		return;
	b2WorldManifold manifold;
	contact->GetWorldManifold(&manifold);
	const Vector3 normal(-manifold.normal.x, -manifold.normal.y,
						 0.0f); // the solver's points from the first to the second
	const Vector3 along(-normal.y, normal.x, 0.0f);
	Vector3 sum = Zero;
	for (int i = 0; i < impulse->count; ++i)
		sum += normal * impulse->normalImpulses[i] + along * impulse->tangentImpulses[i];
	AddCollision(*one, *other, {manifold.points[0].x, manifold.points[0].y, 0.0f}, normal, sum, true);
}

void PhysicsWorld2D::Inner::Step()
{
	Update();
	UpdateBodies();
	if (freeCount > 0)
	{
		for (BodyState2D *state : bodies)
		{
			if (!state->solver)
				continue;
			if (state->isPlaceNew)
				state->TakePlace();
			b2Body &solver = *state->solver;
			if (!solver.IsAwake() || solver.GetType() != b2_dynamicBody)
				continue;
			if (state->body.Drag() != 0.0f)
				solver.SetLinearVelocity(std::clamp(1.0f - state->body.Drag() * StepTime, 0.0f, 1.0f) *
										 solver.GetLinearVelocity());
			if (state->body.AngularDrag() != 0.0f)
				solver.SetAngularVelocity(std::clamp(1.0f - state->body.AngularDrag() * StepTime, 0.0f, 1.0f) *
										  solver.GetAngularVelocity());
		}
		PlaceObstacles();
		world.Step(StepTime, 8, 3);
		for (BodyState2D *state : bodies)
			if (state->solver && state->solver->IsAwake() && state->solver->GetType() == b2_dynamicBody)
				state->GivePlace();
	}
	Notify();
}

}
