#include "engine/physics/RegisterPhysics.h"

#include "engine/core/Describe.h"
#include "engine/physics/Colliders.h"
#include "engine/physics/RigidBody.h"

namespace Talvaro
{

void RegisterPhysics()
{
	RegisterClasses<BoxCollider, SphereCollider, CapsuleCollider, MeshCollider, CollisionMesh, RigidBody>();
}

}
