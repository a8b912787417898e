#pragma once

namespace Talvaro
{

// Registers the classes of the storage, bank and cash shop windows so that content files can name them.
void RegisterStorageUi();

}
