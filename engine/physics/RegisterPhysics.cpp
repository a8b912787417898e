#include "engine/physics/RegisterPhysics.h"

#include "engine/core/Describe.h"
#include "engine/physics/CapsuleMover.h"
#include "engine/physics/Colliders.h"
#include "engine/physics/Colliders2D.h"
#include "engine/physics/NavigationAgent.h"
#include "engine/physics/NavigationBlock.h"
#include "engine/physics/NavigationSettings.h"
#include "engine/physics/RigidBody.h"
#include "engine/physics/RigidBody2D.h"

namespace Talvaro
{

void RegisterPhysics()
{
	RegisterClasses<BoxCollider, SphereCollider, CapsuleCollider, MeshCollider, CollisionMesh, RigidBody>();
	RegisterClasses<BoxCollider2D, CircleCollider2D, CapsuleCollider2D, PolygonCollider2D, TileCollider2D,
					RigidBody2D>();
	RegisterClasses<CapsuleMover, NavigationAgent, NavigationBlock, NavigationSettings>();
}

}
