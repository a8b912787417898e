#include "engine/visual/scene/Visual.h"

#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"

namespace Talvaro
{

VisualWorld::~VisualWorld()
{
	for (Visual *visual : shown)
		visual->world = nullptr;
	StopWatching();
}

void VisualWorld::StartWatching()
{
	isWatched = true;
	for (Visual *visual : shown)
		visual->Changed();
}

void VisualWorld::StopWatching()
{
	isWatched = false;
	while (!mirrored.empty())
		mirrored.back()->SetMirror(nullptr);
	TakeChanged();
}

std::vector<Visual *> VisualWorld::TakeChanged()
{
	std::erase(changed, nullptr);
	for (Visual *visual : changed)
		visual->changedAt = Visual::none;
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
	SetMirror(nullptr);
	if (changedAt != none)
		world->changed[changedAt] = nullptr;
}

void Visual::Changed()
{
	if (!world || !world->isWatched || changedAt != none)
		return;
	changedAt = world->changed.size();
	world->changed.push_back(this);
}

void Visual::OnEnable()
{
	world = &App().Get<VisualWorld>();
	if (shownAt != none)
		return;
	shownAt = world->shown.size();
	world->shown.push_back(this);
	Changed();
}

void Visual::OnDisable()
{
	if (!world || shownAt == none)
		return;
	world->shown.back()->shownAt = shownAt;
	world->shown[shownAt] = world->shown.back();
	world->shown.pop_back();
	shownAt = none;
	Changed();
}

void Visual::SetMirror(std::unique_ptr<VisualMirror> value)
{
	if (!world)
		return;
	auto &list = world->mirrored;
	if (value && mirroredAt == none)
	{
		mirroredAt = list.size();
		list.push_back(this);
	}
	else if (!value && mirroredAt != none)
	{
		list.back()->mirroredAt = mirroredAt;
		list[mirroredAt] = list.back();
		list.pop_back();
		mirroredAt = none;
	}
	mirror = std::move(value);
}

}
