// Gives the key one byte a call, with noise above the low byte, and remembers the indices it was asked for.
#include <stdint.h>

int32_t asked[16];
int32_t askedCount = 0;

int32_t GetResKey(int32_t index) {
  if (askedCount < 16) asked[askedCount++] = index;
  return 0x7700 | "k3y-t35t"[index & 7];
}
