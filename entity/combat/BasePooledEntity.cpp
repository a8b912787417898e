#include "entity/combat/BasePooledEntity.h"

#include "engine/core/object/Describe.h"
#include "engine/visual/audio/SoundSource.h"
#include "engine/visual/scene/ParticleSource.h"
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
	for (SoundSource *source : Self().GetAllInChildren<SoundSource>(true))
		source->playOnEnable = false;
	PoolDescriptor::InitPrefab();
}

void BasePooledEntity::OnGetInstance()
{
	for (ParticleSource *source : particles)
		if (source)
			source->Play();
	for (SoundSource *source : audioSources)
		if (source)
			source->Play();
	PoolDescriptor::OnGetInstance();
}

void BasePooledEntity::OnCreate()
{
	Self().SetLayer(Layers::IgnoreRaycasts);
	for (ParticleSource *source : Self().GetAllInChildren<ParticleSource>(true))
		particles.push_back(source);
	for (SoundSource *source : Self().GetAllInChildren<SoundSource>(true))
		audioSources.push_back(source);
}

}
