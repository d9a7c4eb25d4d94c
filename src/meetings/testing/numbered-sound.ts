import type { SpeechPiece } from "../../speech/index.ts";

/** A second of sound that says which piece it is, wherever it turns up again. */
export function soundOf(n: number): Uint8Array {
  const pcm = Buffer.alloc(32_000);
  pcm.writeUInt32LE(n);
  return pcm;
}

export const hearNumber = ({ pcm }: Pick<SpeechPiece, "pcm">): string =>
  `This is what was said in piece number ${Buffer.from(pcm).readUInt32LE()} of all`;
