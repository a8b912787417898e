#include "model/RegisterModel.h"

#include "engine/core/object/Describe.h"
#include "model/base/FigureModel.h"

namespace Talvaro
{

void RegisterModel()
{
	RegisterClasses<FigureModel>();
}

}
