#include "engine/core/scene/Component.h"

#include <algorithm>
#include <utility>

#include "engine/core/async/RoutineScheduler.h"
#include "engine/core/object/Describe.h"
#include "engine/core/scene/Application.h"
#include "engine/core/scene/UpdateScheduler.h"

namespace Talvaro
{

void Component::Describe(ClassInfo<Component> &c)
{
	c.Fields<&Component::enabled>();
}

void Component::SetEnabled(bool value)
{
	if (enabled == value)
		return;
	enabled = value;
	if (created && object->IsActive() && !(value && isDestroyPending))
		SetRunning(value);
}

void Component::SetRunning(bool value)
{
	if (running == value)
		return;
	running = value;
	UpdateScheduler &scheduler = App().GetUpdateScheduler();
	try
	{
		if (value)
		{
			scheduler.Add(*this);
			OnEnable();
		}
		else
		{
			scheduler.Remove(*this);
			OnDisable();
		}
	}
	catch (...)
	{
		Detail::ReportCallbackError(this);
	}
}

void Component::Destroy()
{
	if (isDestroyPending)
		return;
	isDestroyPending = true;
	InvalidateReferences();
	App().GetUpdateScheduler().QueueDestroy(*this);
}

void Component::DestroyNow()
{
	auto &all = object->components;
	const auto found = std::find(all.begin(), all.end(), this);
	if (found == all.end())
		return;
	isDestroyPending = true;
	InvalidateReferences();
	all.erase(found);
	object->NotifyWatchers(ObjectChange::Components);
	RunDestruction();
	App().GetUpdateScheduler().DeferDelete(*this);
}

void Component::RunDestruction()
{
	if (isDestroying)
		return;
	isDestroyPending = isDestroying = true;
	InvalidateReferences();
	StopRoutines();
	SetRunning(false);
	if (!std::exchange(created, false))
		return;
	try
	{
		OnDestroy();
	}
	catch (...)
	{
		Detail::ReportCallbackError(this);
	}
}

float Component::DeltaTime() const
{
	return App().clock.DeltaTime();
}
float Component::UnscaledDeltaTime() const
{
	return App().clock.UnscaledDeltaTime();
}

void Component::StopRoutines()
{
	if (routines)
		App().GetRoutineScheduler().StopAll(*this);
}

std::string Component::DisplayName() const
{
	return object ? object->Name() + "/" + Type().Name() : Type().Name();
}

}
