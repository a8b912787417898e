#include "apps/all_classes/AllClasses.h"

#include "control/RegisterControl.h"
#include "core/RegisterCore.h"
#include "engine/net/RegisterNet.h"
#include "engine/physics/RegisterPhysics.h"
#include "engine/ui/RegisterWidgets.h"
#include "engine/visual/RegisterVisual.h"
#include "entity/RegisterEntity.h"
#include "model/RegisterModel.h"
#include "server/mmo/RegisterCluster.h"
#include "server/mmo/client/RegisterOnline.h"
#include "session/RegisterSession.h"
#include "ui/RegisterUi.h"
#include "world/RegisterWorld.h"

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
	RegisterSession();
	RegisterWorld();
	RegisterControl();
	RegisterUi();
	MMO::RegisterCluster();
	MMO::RegisterOnline();
}

}
