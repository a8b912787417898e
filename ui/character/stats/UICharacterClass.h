#pragma once

#include "core/actors/BaseCharacter.h"
#include "ui/framework/lists/UIGameDataEntry.h"
#include "ui/framework/lists/UISelectionManager.h"

namespace Talvaro
{

// Shows a character class.
class UICharacterClass : public UIGameDataEntry<BaseCharacter>
{
};

class UICharacterClassSelectionManager : public UISelectionManagerOf<UICharacterClass>
{
};

}
