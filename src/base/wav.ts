export const SAMPLE_RATE = 16000;
const HEADER = 44;
const BYTES_PER_SECOND = SAMPLE_RATE * 2;

/** The WAV file of a piece of a recording, as speech engines take it: 16-bit mono sound at 16 kHz behind its header. */
export function wavOf(pcm: Uint8Array): Buffer<ArrayBuffer> {
  return Buffer.concat([wavHeader(pcm.length), pcm]);
}

export function wavHeader(bytes: number): Buffer<ArrayBuffer> {
  const header = Buffer.alloc(HEADER);
  header.write("RIFF", 0, "latin1");
  header.writeUInt32LE(HEADER - 8 + bytes, 4);
  header.write("WAVEfmt ", 8, "latin1");
  header.writeUInt32LE(16, 16); // the length of this chunk
  header.writeUInt16LE(1, 20); // plain samples
  header.writeUInt16LE(1, 22); // one channel
  header.writeUInt32LE(SAMPLE_RATE, 24);
  header.writeUInt32LE(BYTES_PER_SECOND, 28);
  header.writeUInt16LE(2, 32); // bytes for each sample
  header.writeUInt16LE(16, 34); // bits for each sample
  header.write("data", 36, "latin1");
  header.writeUInt32LE(bytes, 40);
  return header;
}

/** How many seconds of sound are in so many bytes of samples. */
export const pcmSeconds = (bytes: number): number => bytes / BYTES_PER_SECOND;

/** How many seconds of sound are in a WAV file of so many bytes. */
export const wavSeconds = (fileBytes: number): number => pcmSeconds(Math.max(0, fileBytes - HEADER));
