/*
 * Ties a pooled object to the launch it currently serves and plays its effects on each use.
 * SetLauncher stamps user, skill and time, and Recall later matches all three to find what to take
 * back.
 */
#include "entity/combat/BasePooledEntity.h"

#include "core/contracts/IGameEntity.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "session/manager/BaseGameNetworkManager.h"

namespace Talvaro
{

void BasePooledEntity::Describe(ClassInfo<BasePooledEntity> &c)
{
	c.Base<PoolDescriptor>();
	c.Fields<&BasePooledEntity::onDestroy>();
}

bool BasePooledEntity::IsServer() const
{
	// Without a network manager, this peer is neither server nor client.
	const BaseGameNetworkManager *manager = BaseGameNetworkManager::Singleton();
	return manager && manager->IsServer();
}

bool BasePooledEntity::IsClient() const
{
	const BaseGameNetworkManager *manager = BaseGameNetworkManager::Singleton();
	return manager && manager->IsClient();
}

void BasePooledEntity::Recall(Application &app, const IGameEntity &user, const BaseSkill &skill, double since)
{
	// The time test includes `since` itself and spares earlier launches of the same skill.
	for (BasePooledEntity *entity : app.scenes.All<BasePooledEntity>())
		if (entity->launcher.Get() == &user && entity->skill == &skill && entity->launchTime >= since)
			entity->PushBack();
}

void BasePooledEntity::SetLauncher(IGameEntity *user, BaseSkill *usedSkill, std::int16_t level)
{
	launcher = user;
	skill = usedSkill;
	skillLevel = level;
	launchTime = App().clock.UnscaledTime();
}

void BasePooledEntity::InitPrefab()
{
	EffectEmitters::DisableAutoPlay(Self());
	PoolDescriptor::InitPrefab();
}

void BasePooledEntity::OnGetInstance()
{
	// Auto play was switched off in InitPrefab, so each use has to start the emitters here.
	emitters.Play(Self());
	PoolDescriptor::OnGetInstance();
}

void BasePooledEntity::OnCreate()
{
	Self().SetLayer(Layers::IgnoreRaycasts);
}

}
