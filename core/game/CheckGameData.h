#pragma once

namespace Talvaro
{

class Application;

// Validates game data across files and adds its findings to the content's problem list: values corrected on load, data
// id collisions, missing essential settings, missing scenes, assets that load but can't work, recipes that consume
// their own item, and items that the game gives out but does not register.
void CheckGameData(Application &app);

}
