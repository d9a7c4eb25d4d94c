export const SAMPLE_RATE = 16000;

/** The WAV file of a piece: 16-bit mono sound at 16 kHz behind a 44-byte header. */
export function wavOf(pcm: Uint8Array): Buffer<ArrayBuffer> {
  const wav = Buffer.alloc(44 + pcm.length);
  wav.write("RIFF", 0, "latin1");
  wav.writeUInt32LE(36 + pcm.length, 4);
  wav.write("WAVEfmt ", 8, "latin1");
  wav.writeUInt32LE(16, 16); // the length of this chunk
  wav.writeUInt16LE(1, 20); // plain samples
  wav.writeUInt16LE(1, 22); // one channel
  wav.writeUInt32LE(SAMPLE_RATE, 24);
  wav.writeUInt32LE(SAMPLE_RATE * 2, 28);
  wav.writeUInt16LE(2, 32); // bytes for each sample
  wav.writeUInt16LE(16, 34); // bits for each sample
  wav.write("data", 36, "latin1");
  wav.writeUInt32LE(pcm.length, 40);
  wav.set(pcm, 44);
  return wav;
}
