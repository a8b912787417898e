#pragma once

namespace Talvaro
{

class Application;

// For the content check: reports items and effects that name a socket which no model has.
void CheckModels(Application &app);

}
