/*
 * Hands registration to the framework, character and game groups in turn, then registers
 * ModelStage here by itself.
 */
#include "ui/RegisterUi.h"

#include "engine/core/object/Describe.h"
#include "ui/character/RegisterCharacterUi.h"
#include "ui/framework/RegisterFramework.h"
#include "ui/game/RegisterGameUi.h"
#include "ui/game/stage/ModelStage.h"

namespace Talvaro
{

void RegisterUi()
{
	RegisterUiFramework();
	RegisterCharacterUi();
	RegisterGameUi();
	RegisterClasses<ModelStage>();
}

}
