#include "server/mmo/client/UIMmoCentralAckLoading.h"

#include "core/scene/PersistentSingleton.h"
#include "server/mmo/client/CentralResponses.h"

namespace Talvaro::MMO
{

namespace
{

constexpr double indicatorInterval = 0.5; // seconds

}

void UIMmoCentralAckLoading::Describe(ClassInfo<UIMmoCentralAckLoading> &c)
{
	c.Base<Component>();
	c.Fields<&UIMmoCentralAckLoading::rootObject>();
}

UIMmoCentralAckLoading *UIMmoCentralAckLoading::Singleton()
{
	return PersistentSingleton<UIMmoCentralAckLoading>::Get();
}

void UIMmoCentralAckLoading::UpdateUI()
{
	SetActive(rootObject.Get(), IsAwaitingCentral());
}

void UIMmoCentralAckLoading::OnCreate()
{
	if (PersistentSingleton<UIMmoCentralAckLoading>::Claim(*this))
		SetActive(rootObject.Get(), false);
}

void UIMmoCentralAckLoading::OnUpdate()
{
	const double now = App().clock.UnscaledTime();
	if (now - lastUpdateTime < indicatorInterval)
		return;
	UpdateUI();
	lastUpdateTime = now;
}

}
