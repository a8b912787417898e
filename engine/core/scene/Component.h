#pragma once

#include "engine/core/math/Maths.h"
#include "engine/core/object/Object.h"

namespace Talvaro
{

template <class T> class ClassInfo;
class Application;
class SceneObject;

// A behaviour attached to a scene object. Its class declares its reflected members once (see Describe.h):
//
//   void Bell::Describe(ClassInfo<Bell> &c)
//   {
//       c.Base<Component>();
//       c.Fields<&Bell::tone>();
//       c.Methods<&Bell::Ring>();
//   }
//
// Override only the callbacks that are needed: the others cost nothing. Overrides must be protected or public. An
// exception in a callback is logged and the frame continues. Disabling the component or deactivating its object stops
// OnStart and the update callbacks immediately. Its other methods can still be called, even before OnCreate, and must
// not rely on it.
class Component : public Object
{
public:
	static void Describe(ClassInfo<Component> &c);

	// The scene object that owns this component.
	SceneObject &Self() const { return *object; }
	Application &App() const;

	// The component's own enabled flag. Setting the current value does nothing.
	bool IsEnabled() const { return enabled; }
	void SetEnabled(bool value);
	// Enabled, on an object that is active in the hierarchy.
	bool IsRunning() const { return running; }

	// Destroy is deferred to the end of the frame. DestroyNow removes the component from lookups immediately.
	void Destroy();
	void DestroyNow();

	// These forward to the scene object.
	template <class T> T *Get() const;
	template <class T> T &GetOrAdd() const;
	template <class T> T *GetInChildren(bool includeInactive = false) const;
	template <class T> T *GetInParents(bool includeInactive = true) const;
	Vector3 Position() const;
	void SetPosition(Vector3 position) const;
	Quaternion Rotation() const;
	void SetRotation(const Quaternion &rotation) const;

	// Game time and real time covered by this frame, in seconds. In a physics step, DeltaTime is the step length.
	float DeltaTime() const;
	float UnscaledDeltaTime() const;

	// Cancels all routines owned by this component.
	void StopRoutines();

	std::string DisplayName() const override;

	// Called once, inside the call that first makes the object active in the hierarchy, parents before children. All
	// components of the object and its descendants exist and have their fields loaded.
	virtual void OnCreate() {}
	// Called on every activation, after OnCreate of everything that is activated with it.
	virtual void OnEnable() {}
	// Called once before the first update or physics step, never inside Instantiate. In a loaded scene, every OnCreate
	// has run.
	virtual void OnStart() {}
	// Called every frame.
	virtual void OnUpdate() {}
	// Called every frame after all OnUpdate calls, routines and animation. See ClassInfo::SetLateUpdateOrder.
	virtual void OnLateUpdate() {}
	// Called at a fixed timestep of 0.02 s of game time, before the simulation steps.
	virtual void OnPhysicsStep() {}
	// Called on every deactivation, and before OnDestroy.
	virtual void OnDisable() {}
	// Called once at the end of the frame in which destruction was requested, provided that OnCreate ran.
	virtual void OnDestroy() {}

private:
	friend class SceneObject;
	friend class UpdateScheduler;
	friend class RoutineScheduler;
	friend class ObjectCopier;
	friend class SceneBuilder;

	void SetRunning(bool value);
	void RunDestruction();

	SceneObject *object = nullptr;
	void *routines = nullptr; // head of an intrusive list kept by RoutineScheduler
	bool enabled = true;
	bool running = false;
	bool created = false;
	bool started = false;
	bool isScheduled = false;      // registered with the UpdateScheduler
	bool isDestroyPending = false; // destruction was requested
	bool isDestroying = false;     // OnDestroy is running or has run
};

}

#include "engine/core/scene/SceneObject.h"
