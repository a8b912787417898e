#pragma once

namespace Talvaro
{

// Registers the model classes so that content files can name them.
void RegisterModel();

}
