// Floats, addresses and the Internet checksum.
#pragma once
#include <cstdint>

int ZIB_Scmp(float a, float b); // 0 equal, 1 a greater, 2 a smaller, 3 not comparable
int ZIB_Dcmp(double a, double b);
int ZIB_FPCLASSIFY_Check(float dividend, float divisor); // 0: both are finite and the divisor is not 0
uint32_t ZIB_Float2Uint32(float value); // fraction cut off; negative and not-a-number 0; too large all ones
void ZIB_Float2String(float value, char *buf, uint32_t size);
void QOD_IpAddrToStr(uint32_t addr, char *buf);          // 16 bytes or more
uint16_t QOD_INET_Cksum(const void *data, uint32_t len); // RFC 1071; 0 over data that holds its right checksum
