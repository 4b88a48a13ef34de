// platform/window/LockKeys.h
#pragma once

bool IsScrollLockOn();
