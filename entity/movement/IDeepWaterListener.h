#pragma once

namespace Talvaro
{

// Who tells the player that he can't swim any farther.
class IDeepWaterListener
{
public:
	// False when nobody needs to be told, as on a vehicle without a driver: then it isn't stopped either.
	virtual bool IsTooDeepToSwim() = 0;

protected:
	~IDeepWaterListener() = default;
};

}
