#include "engine/ui/Widgets.h"

#include "engine/core/Describe.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Controls.h"
#include "engine/ui/Dropdown.h"
#include "engine/ui/Image.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Layouts.h"
#include "engine/ui/Picture.h"
#include "engine/ui/Place.h"
#include "engine/ui/ScrollView.h"
#include "engine/ui/Slider.h"
#include "engine/ui/Symbol.h"
#include "engine/ui/Text.h"
#include "engine/ui/Toggle.h"
#include "engine/ui/Window.h"

namespace Talvaro
{

void RegisterWidgets()
{
	RegisterClasses<Place, Canvas, PointerCatcher, CanvasGroup>();
	RegisterClasses<Text, Image, RawImage, Tooltip>();
	RegisterClasses<Button, Toggle, ToggleGroup, Slider, InputField, Dropdown, ScrollView>();
	RegisterClasses<Row, Column, Grid, RadialLayoutGroup, Window, Card>();
	RegisterClasses<Picture, Symbol, Controls>();
}

}
