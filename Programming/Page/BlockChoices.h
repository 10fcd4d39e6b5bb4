#pragma once

// What can be chosen in the blocks that have no header. Documents store these numbers.

namespace MathChoices
{
enum Rounding { Nearest, Up, Down };
enum RemainderSign { OfDividend, OfDivisor };
enum Comparison { Greater, GreaterOrEqual, Equal, LessOrEqual, Less };
} // namespace MathChoices

namespace CountingChoices
{
/// What a step beyond a limit does.
enum AtLimit { Remain, ResetToInitial, Rollover };
} // namespace CountingChoices

namespace PulseCountChoices
{
enum OffMode { Immediate, InputOff, UnchangedForInterval, OnForInterval, OffForInterval };
} // namespace PulseCountChoices

namespace SafetyChoices
{
enum Action { NoAction, MasterDisable, ResetKeyboard, ResetMouse };
} // namespace SafetyChoices
