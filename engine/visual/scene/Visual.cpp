/*
 * Keeps the lists of active, changed and proxied visuals. A visual stores its own index in each
 * list, so joining, leaving and the duplicate check take constant time. Changes collect through
 * Changed until TakeChanged hands them over and resets the indices.
 */
#include "engine/visual/scene/Visual.h"

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"

namespace Talvaro
{

VisualWorld::~VisualWorld()
{
	for (Visual *visual : active)
		visual->world = nullptr;
	StopTracking();
}

void VisualWorld::StartTracking()
{
	// Set first, since Changed does nothing while tracking is off.
	isTracking = true;
	for (Visual *visual : active)
		visual->Changed();
}

void VisualWorld::StopTracking()
{
	isTracking = false;
	while (!proxied.empty())
		proxied.back()->SetProxy(nullptr);
	TakeChanged();
}

std::vector<Visual *> VisualWorld::TakeChanged()
{
	std::erase(changed, nullptr);
	for (Visual *visual : changed)
		visual->changedIndex = Visual::noIndex;
	return std::exchange(changed, {});
}

void Visual::Describe(ClassInfo<Visual> &c)
{
	c.Base<Component>();
}

Visual::~Visual()
{
	if (!world)
		return;
	Visual::OnDisable();
	SetProxy(nullptr);
	// OnDisable above may have just listed this visual as changed, so the slot is cleared last.
	if (changedIndex != noIndex)
		world->changed[changedIndex] = nullptr;
}

void Visual::Changed()
{
	if (!world || !world->isTracking || changedIndex != noIndex)
		return;
	changedIndex = world->changed.size();
	world->changed.push_back(this);
}

void Visual::OnEnable()
{
	world = &App().Get<VisualWorld>();
	if (activeIndex != noIndex)
		return;
	activeIndex = world->active.size();
	world->active.push_back(this);
	Changed();
}

void Visual::OnDisable()
{
	if (!world || activeIndex == noIndex)
		return;
	// The last visual moves into the freed slot: disabling B in [A, B, C] leaves [A, C], with C's
	// index now 1.
	world->active.back()->activeIndex = activeIndex;
	world->active[activeIndex] = world->active.back();
	world->active.pop_back();
	activeIndex = noIndex;
	Changed();
}

void Visual::SetProxy(std::unique_ptr<RenderProxy> value)
{
	if (!world)
		return;
	auto &list = world->proxied;
	if (value && proxiedIndex == noIndex)
	{
		proxiedIndex = list.size();
		list.push_back(this);
	}
	else if (!value && proxiedIndex != noIndex)
	{
		list.back()->proxiedIndex = proxiedIndex;
		list[proxiedIndex] = list.back();
		list.pop_back();
		proxiedIndex = noIndex;
	}
	proxy = std::move(value);
}

}
