type Samples = Float32Array<ArrayBufferLike>;

/**
 * Mixes microphone and computer into one stream. While someone speaks through the speakers, the microphone would
 * hear it too, so it steps back at once and returns slowly. Runs on the page's audio thread, which gets this
 * function's text alone: it may use nothing of its file.
 */
export function createMixer(): (microphone?: Samples, system?: Samples) => Float32Array<ArrayBuffer> | null {
  const loud = 0.008;
  const lowered = 0.2;
  let gain = 1;

  return (microphone, system) => {
    const length = microphone?.length ?? system?.length ?? 0;
    if (length === 0) return null;
    let squares = 0;
    for (const sample of system ?? []) squares += sample * sample;
    const target = Math.sqrt(squares / length) > loud ? lowered : 1;
    gain += (target - gain) * (target < gain ? 0.5 : 0.02);
    const mixed = new Float32Array(length);
    for (let i = 0; i < length; i++) mixed[i] = (microphone?.[i] ?? 0) * gain + (system?.[i] ?? 0);
    return mixed;
  };
}

/** The processor as a module's address. A page loaded from a file can load one from nowhere else. */
export const mixerModule = (): string =>
  `data:text/javascript,${encodeURIComponent(`const mix = (${createMixer})();
    registerProcessor("pcm", class extends AudioWorkletProcessor {
      process([microphone, system]) {
        const mixed = mix(microphone?.[0], system?.[0]);
        if (mixed) this.port.postMessage(mixed, [mixed.buffer]);
        return true;
      }
    });`)}`;
