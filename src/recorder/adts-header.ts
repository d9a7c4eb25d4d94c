/** The ADTS sampling frequencies, by their index. */
export const RATES = [
  96000, 88200, 64000, 48000, 44100, 32000, 24000, 22050, 16000, 12000, 11025, 8000, 7350,
];

/**
 * The header of an AAC-LC mono frame, of which a meeting's whole recording is a row. The length counts the header's own seven
 * bytes; there is no CRC.
 */
export function headerBytes(rate: number, length: number): number[] {
  const [high, middle, low] = [length >> 11, (length >> 3) & 0xff, length & 7];
  return [0xff, 0xf1, 0x40 + RATES.indexOf(rate) * 4, 0x40 + high, middle, low * 32 + 0x1f, 0xfc];
}
