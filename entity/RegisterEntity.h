#pragma once

namespace Talvaro
{

// The entities' classes, for content files.
void RegisterEntity();

}
