#pragma once

namespace Talvaro
{

// The models' classes, for content files.
void RegisterModel();

}
