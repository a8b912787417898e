#pragma once

namespace Talvaro
{

class Application;

// Validates game data across files and adds its findings to the content's problem list: values corrected on load, data
// id collisions, missing essential settings, missing scenes, and recipes that consume their own item.
void CheckGameData(Application &app);

}
