#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/core/scene/Component.h"
#include "ui/framework/widgets/TextWrapper.h"

namespace Talvaro
{

// Base class of the HUD components that show a set of objects, usually a button, only while its action is possible.
class ButtonActivator : public Component
{
public:
	static void Describe(ClassInfo<ButtonActivator> &c);

	std::vector<Ref<SceneObject>> activateObjects;

	virtual bool CanActivate() const = 0;

protected:
	void OnLateUpdate() override;

	void SetObjectsActive(bool canActivate) const;
	static bool IsAlive(); // the local player, whose keys are dead otherwise
};

// Something that "Activate" uses is near, or the character stands in a portal.
class ActivateButtonActivator : public ButtonActivator
{
public:
	static void Describe(ClassInfo<ActivateButtonActivator> &c);

	TextRef uiTextAction; // what the button does, and with whom or what

	bool CanActivate() const override;

protected:
	void OnLateUpdate() override;

private:
	std::optional<std::string> FindAction() const; // the prompt's text, if there is anything to do
};

class PickUpButtonActivator : public ButtonActivator
{
public:
	static void Describe(ClassInfo<PickUpButtonActivator> &c);
	bool CanActivate() const override;
};

// A bag with loot is near.
class LootButtonActivator : public ButtonActivator
{
public:
	static void Describe(ClassInfo<LootButtonActivator> &c);
	bool CanActivate() const override;
};

// The shooter's weapon has a scope.
class ZoomButtonActivator : public ButtonActivator
{
public:
	static void Describe(ClassInfo<ZoomButtonActivator> &c);
	bool CanActivate() const override;
};

// A building is being aimed at a place where it can stand, and has no dialog yet.
class BuildAimActivator : public ButtonActivator
{
public:
	static void Describe(ClassInfo<BuildAimActivator> &c);

	Ref<SceneObject> objectRefusal; // shown elsewhere
	TextRef uiTextRefusal;          // in it: why the building can't stand there

	bool CanActivate() const override;

protected:
	void OnLateUpdate() override;
};

class ExitVehicleActivator : public ButtonActivator
{
public:
	static void Describe(ClassInfo<ExitVehicleActivator> &c);
	bool CanActivate() const override;
};

// A magazine is not full.
class ReloadButtonActivator : public ButtonActivator
{
public:
	static void Describe(ClassInfo<ReloadButtonActivator> &c);
	bool CanActivate() const override;
};

// For buttons that only one of the two controllers knows.
class PointClickButtonActivator : public ButtonActivator
{
public:
	static void Describe(ClassInfo<PointClickButtonActivator> &c);
	bool CanActivate() const override;
};

class ShooterButtonActivator : public ButtonActivator
{
public:
	static void Describe(ClassInfo<ShooterButtonActivator> &c);
	bool CanActivate() const override;
};

// The character has points for attributes to spend.
class StatPointActivator : public ButtonActivator
{
public:
	static void Describe(ClassInfo<StatPointActivator> &c);
	bool CanActivate() const override;
};

// The player's world is open to others.
class HostActivator : public ButtonActivator
{
public:
	static void Describe(ClassInfo<HostActivator> &c);
	bool CanActivate() const override;
};

// A skill can be raised.
class SkillPointActivator : public ButtonActivator
{
public:
	static void Describe(ClassInfo<SkillPointActivator> &c);
	bool CanActivate() const override;
};

}
