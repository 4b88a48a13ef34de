/*
 * Asks the server anew at each call, and keeps no state.
 */
#pragma once

bool IsScrollLockOn();
