#include "entity/combat/BasePooledEntity.h"

#include "engine/core/object/Describe.h"
#include "session/manager/BaseGameNetworkManager.h"

namespace Talvaro
{

void BasePooledEntity::Describe(ClassInfo<BasePooledEntity> &c)
{
	c.Base<PoolDescriptor>();
	c.Event("onDestroy", &BasePooledEntity::onDestroy);
}

bool BasePooledEntity::IsServer() const
{
	const BaseGameNetworkManager *manager = BaseGameNetworkManager::Singleton();
	return manager && manager->IsServer();
}

bool BasePooledEntity::IsClient() const
{
	const BaseGameNetworkManager *manager = BaseGameNetworkManager::Singleton();
	return manager && manager->IsClient();
}

void BasePooledEntity::InitPrefab()
{
	EffectEmitters::DisableAutoPlay(Self());
	PoolDescriptor::InitPrefab();
}

void BasePooledEntity::OnGetInstance()
{
	emitters.Play(Self());
	PoolDescriptor::OnGetInstance();
}

void BasePooledEntity::OnCreate()
{
	Self().SetLayer(Layers::IgnoreRaycasts);
}

}
