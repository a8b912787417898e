#pragma once

#include <type_traits>

#include "engine/core/object/ClassType.h"
#include "engine/core/scene/Component.h"
#include "entity/base/BaseGameEntity.h"
#include "entity/base/IGameEntityComponent.h"

namespace Talvaro
{

// Base class of entity components; T is the entity class they serve. In Describe, use c.Base<Component>().
template <class T> class BaseGameEntityComponent : public Component, public IGameEntityComponent
{
public:
	// The entity on the same object.
	T &CacheEntity() const
	{
		if (!cacheEntity)
			cacheEntity = Self().template Get<T>();
		return *cacheEntity;
	}
	bool IsServer() const { return CacheEntity().IsServer(); }
	bool IsClient() const { return CacheEntity().IsClient(); }
	bool IsOwnerClient() const { return CacheEntity().IsOwnerClient(); }

	// Whether the entity forwards its update callbacks. False until the entity has been created.
	bool IsComponentEnabled() const final { return isEnabled; }
	void SetComponentEnabled(bool value) final
	{
		if (isEnabled == value)
			return;
		isEnabled = value;
		if (value)
			ComponentOnEnable();
		else
			ComponentOnDisable();
	}

	unsigned GetUpdatePhases() const final { return Type().Overrides(); }

	void EntityOnSetup(NetworkSetup &net) override {}
	void EntityAwake() override {}
	void EntityStart() override {}
	void EntityUpdate() override {}
	void EntityLateUpdate() override {}
	void EntityFixedUpdate() override {}
	void EntityOnDestroy() override {}

	// Called by TypeOf<C>. Where C doesn't override a callback, the member pointer's class is still this one.
	template <class C> static constexpr unsigned FindOverrides()
	{
		struct Access : C // to protected ones too
		{
			static constexpr unsigned Find()
			{
				using Inherited = void (BaseGameEntityComponent::*)();
				return (std::is_same_v<decltype(&Access::EntityUpdate), Inherited> ? 0 : UpdatePhase) |
					   (std::is_same_v<decltype(&Access::EntityLateUpdate), Inherited> ? 0 : LateUpdatePhase) |
					   (std::is_same_v<decltype(&Access::EntityFixedUpdate), Inherited> ? 0 : FixedUpdatePhase);
			}
		};
		return Access::Find();
	}

protected:
	virtual void ComponentOnEnable() {}
	virtual void ComponentOnDisable() {}

private:
	// The engine's flag has no effect on callbacks that come from the entity. Private, so that using it by mistake
	// fails to compile.
	using Component::IsEnabled;
	using Component::SetEnabled;

	mutable T *cacheEntity = nullptr; // on the same object, so it has the same lifetime
	bool isEnabled = false;
};

}
