#pragma once

#include <map>
#include <string>
#include <vector>

#include "engine/core/async/Routine.h"
#include "engine/core/scene/Component.h"

namespace Talvaro
{

class BaseCharacterModel;
class BaseItem;
class CharacterModelManager;
class VehicleType;

// A seat that the stage can offer: the vehicle's model and where its passenger sits.
struct StageSeat
{
	VehicleType *vehicleType = nullptr;
	Ref<SceneObject> model; // template
	Vector3 offset = Zero;
	static void Describe(ClassInfo<StageSeat> &c);
};

// A viewer for character models, without entities or a session. It drives one model as a character would, with any
// movement, action, equipment, item level, buff, seat and view. The chosen action repeats.
class ModelStage : public Component
{
public:
	static void Describe(ClassInfo<ModelStage> &c);

	std::vector<Ref<SceneObject>> figures; // model templates
	std::vector<StageSeat> seats;
	Ref<SceneObject> panel;  // optional; holds a Dropdown named after each choice
	Ref<SceneObject> camera; // carries the first-person model
	// The chosen option of Figure, Movement, Direction, Action, Weapon, OffHand, Armor, Hair, Face, Colors, Level,
	// Buff, Seat, View and Turn. Missing: the first.
	std::map<std::string, std::string> choices;

	void Choose(const std::string &choice, const std::string &option);

protected:
	void OnStart() override;
	void OnUpdate() override;

private:
	void Offer(const std::string &choice, const std::vector<std::string> &options);
	void ShowFigure();
	void ApplyChoices();
	std::vector<BaseCharacterModel *> Models() const;
	BaseItem *ChosenItem(const std::string &choice);
	Routine RepeatAction(std::string action);

	Ref<CharacterModelManager> manager;
	Ref<SceneObject> vehicle;
	Routine repetition;
};

}
