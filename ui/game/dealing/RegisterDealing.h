#pragma once

namespace Talvaro
{

void RegisterDealingUi();

}
