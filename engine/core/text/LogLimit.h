#pragma once

namespace Talvaro
{

// Of one kind of warning or error, a minute has only 100 lines. This lifts the limit, for a program that strangers
// can't reach.
void LiftLogLimit();

}
