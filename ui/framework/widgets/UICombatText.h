#pragma once

#include <string>

#include "ui/framework/widgets/TextWrapper.h"
#include "ui/framework/widgets/UIFollowWorldPosition.h"

namespace Talvaro
{

// A number that rises over a character, fades and destroys itself. The templates lie in content/ui/combat/.
//   UICombatText &text = Instantiate(*prefab, {.parent = canvas});
//   text.CacheObjectFollower().SetTargetObject(anchor);
//   text.SetAmount(amount);
class UICombatText : public Component
{
public:
	static void Describe(ClassInfo<UICombatText> &c);

	float lifeTime = 2.0f; // seconds
	std::string format = "{0}";
	UILocaleKeySetting formatKey; // replaces `format` if a language has it
	bool showPositiveSign = false;
	TextRef uiText;                  // null: the label on its own object
	Vector2 startOffset{0.0f, 0.0f}; // pixels from the followed object, y up
	float riseDistance = 0.0f;       // pixels over its life
	float fadeTime = 0.0f;           // seconds at the end of its life
	float sideStep = 0.0f;           // pixels; every other number starts this far aside

	int Amount() const { return amount; }
	void SetAmount(int value);
	UIFollowWorldObject &CacheObjectFollower() const { return GetOrAdd<UIFollowWorldObject>(); }
	const TextRef &CacheText();

protected:
	void OnCreate() override;
	void OnUpdate() override;

private:
	Ref<UIFollowWorldPosition> follower;
	float age = 0.0f;
	int amount = 0;
};

}
