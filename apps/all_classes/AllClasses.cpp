#include "apps/all_classes/AllClasses.h"

#include "control/RegisterControl.h"
#include "core/RegisterCore.h"
#include "engine/net/RegisterNet.h"
#include "engine/physics/RegisterPhysics.h"
#include "engine/ui/Widgets.h"
#include "engine/visual/Register.h"
#include "entity/RegisterEntity.h"
#include "model/RegisterModel.h"
#include "session/RegisterSession.h"

namespace Talvaro
{

void RegisterAllClasses()
{
	RegisterNet();
	RegisterPhysics();
	RegisterVisual();
	RegisterWidgets();
	RegisterCore();
	RegisterEntity();
	RegisterModel();
	RegisterControl();
	RegisterSession();
}

}
