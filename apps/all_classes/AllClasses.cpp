#include "apps/all_classes/AllClasses.h"

namespace Talvaro
{

void RegisterAllClasses() {}

}
