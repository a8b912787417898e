#pragma once

#include <string>
#include <vector>

#include "engine/core/scene/Component.h"

namespace Talvaro
{

class Button;
class Text;

// Alternatives for one part of the body, shown one at a time.
struct BodyPart
{
	std::string bodyName;
	std::vector<Ref<SceneObject>> bodyParts;
	Ref<Button> nextBodyPart, previosBodyPart;
	Ref<Text> bodyNameDisplay; // shows the chosen object's name
	int currentIndex = 0;
	bool visibleInSuit = false; // stays visible and selectable under a suit
	static void Describe(ClassInfo<BodyPart> &c);
};

struct BodySuit
{
	std::string suitName;
	Ref<SceneObject> suitParts;
	static void Describe(ClassInfo<BodySuit> &c);
};

// Cycles through a figure's body parts and suits with previous and next buttons.
class Customizations : public Component
{
public:
	static void Describe(ClassInfo<Customizations> &c);

	std::vector<BodyPart> allParts;
	std::vector<BodySuit> allSuits; // entry 0 stands for no suit
	Ref<Button> nextSuit, previosSuit;
	Ref<Text> suitText;

	int SuitIndex() const { return suitIndex; }
	void ChangePart(BodyPart &part, bool next);
	void ChangeSuit(bool next);
	// Shows or hides the parts that a suit covers, and enables or disables their buttons.
	void NonSuitParts(bool show);

protected:
	void OnStart() override;

private:
	void ShowPart(const BodyPart &part) const;
	void ShowSuit();

	int suitIndex = 0;
	bool showsNonSuitParts = true;
};

}
