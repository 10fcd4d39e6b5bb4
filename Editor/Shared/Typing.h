#pragma once

/// How far the programming has what the user is typing.
enum class Typing { None, TakenIn, Waiting };
