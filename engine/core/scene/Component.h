#pragma once

#include "engine/core/math/Maths.h"
#include "engine/core/object/Object.h"

namespace Talvaro
{

template <class T> class ClassInfo;
class Application;
class SceneObject;

// A part of a scene object. Its class describes itself once (see Describe.h):
//
//   void Bell::Describe(ClassInfo<Bell> &c)
//   {
//       c.Base<Component>();
//       c.Field("tone", &Bell::tone);
//       c.Operation("Ring", &Bell::Ring);
//   }
//
// Replace only the steps that are needed: a step that a class does not replace costs nothing. Steps are protected or
// public, never private. A step that throws is logged and ends; the frame goes on. While its object is inactive or it
// is disabled a component gets no start, frame, late or physics step, from that very moment on; its methods can still
// be called, also before its creation step, so none of them may rely on that step.
class Component : public Object
{
public:
	static void Describe(ClassInfo<Component> &c);

	// The scene object that this is a part of.
	SceneObject &Self() const { return *object; }
	Application &App() const;

	// The component's own flag. Setting the same value again does nothing.
	bool IsEnabled() const { return enabled; }
	void SetEnabled(bool value);
	// Enabled on an object that is active with all its parents.
	bool IsRunning() const { return running; }

	// At the end of the frame, or at once for the few callers that need the component gone from look-ups now.
	void Destroy();
	void DestroyNow();

	// Shorthands for the object's.
	template <class T> T *Get() const;
	template <class T> T &GetOrAdd() const;
	template <class T> T *GetInChildren(bool includeInactive = false) const;
	template <class T> T *GetInParents(bool includeInactive = true) const;
	Vector3 Position() const;
	void SetPosition(Vector3 position) const;
	Quaternion Rotation() const;
	void SetRotation(const Quaternion &rotation) const;

	// Seconds of game time, and of real time, that this frame (in a physics step: this step) covers.
	float DeltaTime() const;
	float UnscaledDeltaTime() const;

	// Ends all routines that belong to this component.
	void StopRoutines();

	std::string DisplayName() const override;

	// Once, when the object is first active with all its parents: inside the call that copies or activates it. All
	// components of the object and of those below exist and have their fields; creation runs parents first.
	virtual void OnCreate() {}
	// At each activation, after the creation steps of everything that is activated with it.
	virtual void OnEnable() {}
	// Once, right before the first physics or frame step, never inside the copying call. All creation steps of a
	// loaded scene have run.
	virtual void OnStart() {}
	// Every frame.
	virtual void OnFrame() {}
	// Every frame after all frame steps, routines and animation. See ClassInfo::LateOrder.
	virtual void OnLateFrame() {}
	// Every 0.02 s of game time, before the physics moves on.
	virtual void OnPhysicsStep() {}
	// At each deactivation, also before OnDestroy.
	virtual void OnDisable() {}
	// Once, at the end of the frame in which the destruction was asked for, if the creation step ran.
	virtual void OnDestroy() {}

private:
	friend class SceneObject;
	friend class SceneSteps;
	friend class Routines;
	friend class ObjectCopier;
	friend class SceneBuilder;

	void SetRunning(bool value);
	void RunDestruction();

	SceneObject *object = nullptr;
	void *routines = nullptr; // list kept by Routines
	bool enabled = true;
	bool running = false;
	bool created = false;
	bool started = false;
	bool listed = false; // among the stepped components
	bool ending = false; // at the end of the frame
	bool gone = false;   // its last step is running or has run
};

}

#include "engine/core/scene/SceneObject.h"
