/*
 * Hands the physics classes to the object system in three groups: 3D shapes and bodies, their 2D
 * counterparts, then the capsule controller and navigation. A new collider type has to be added to
 * one of these lists to be registered here.
 */
#include "engine/physics/RegisterPhysics.h"

#include "engine/core/object/Describe.h"
#include "engine/physics/collision/Colliders.h"
#include "engine/physics/collision/Colliders2D.h"
#include "engine/physics/dynamics2d/RigidBody2D.h"
#include "engine/physics/dynamics3d/CapsuleController.h"
#include "engine/physics/dynamics3d/RigidBody.h"
#include "engine/physics/navigation/NavigationAgent.h"
#include "engine/physics/navigation/NavigationObstacle.h"
#include "engine/physics/navigation/NavigationSettings.h"

namespace Talvaro
{

void RegisterPhysics()
{
	RegisterClasses<BoxCollider, SphereCollider, CapsuleCollider, MeshCollider, CollisionMesh, RigidBody>();
	RegisterClasses<BoxCollider2D, CircleCollider2D, CapsuleCollider2D, PolygonCollider2D, TileCollider2D,
					RigidBody2D>();
	RegisterClasses<CapsuleController, NavigationAgent, NavigationObstacle, NavigationSettings>();
}

}
