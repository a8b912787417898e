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
	c.Field("enabled", &Component::enabled);
}

void Component::SetEnabled(bool value)
{
	if (enabled == value)
		return;
	enabled = value;
	if (created && object->IsActive() && !(value && ending))
		SetRunning(value);
}

void Component::SetRunning(bool value)
{
	if (running == value)
		return;
	running = value;
	SceneSteps &steps = App().GetSteps();
	try
	{
		if (value)
		{
			steps.Add(*this);
			OnEnable();
		}
		else
		{
			steps.Remove(*this);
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
	if (ending)
		return;
	ending = true;
	EndReferences();
	App().GetSteps().End(*this);
}

void Component::DestroyNow()
{
	auto &all = object->components;
	const auto place = std::find(all.begin(), all.end(), this);
	if (place == all.end())
		return;
	ending = true;
	EndReferences();
	all.erase(place);
	object->Tell(ObjectChange::Components);
	RunDestruction();
	App().GetSteps().Bury(*this);
}

void Component::RunDestruction()
{
	if (gone)
		return;
	ending = gone = true;
	EndReferences();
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
		App().GetRoutines().StopAll(*this);
}

std::string Component::DisplayName() const
{
	return object ? object->Name() + "/" + Type().Name() : Type().Name();
}

}
