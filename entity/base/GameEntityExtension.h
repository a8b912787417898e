#pragma once

#include "engine/net/wire/WireTypes.h"

namespace Talvaro
{

class IGameEntity;
class SceneObject;

// Accessors for an entity that may be null or destroyed, such as the attacker of a delayed hit. They then return 0 or
// null.
namespace GameEntityExtension
{

ObjectId GetObjectId(IGameEntity *entity);
SceneObject *GetSceneObject(IGameEntity *entity);
// A scene object is its own transform.
inline SceneObject *GetTransform(IGameEntity *entity)
{
	return GetSceneObject(entity);
}

}

}
