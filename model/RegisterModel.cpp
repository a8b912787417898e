#include "model/RegisterModel.h"

#include "engine/core/Describe.h"
#include "model/FigureModel.h"

namespace Talvaro
{

void RegisterModel()
{
	RegisterClasses<FigureModel>();
}

}
