/** What the store asks of the speech pipeline. */
export type LivePipeline = {
  /** One more meeting needs the engines; answers whether they are ready. */
  hold(): Promise<boolean>;
  release(): void;
  warm(): Promise<boolean>;
  stop(): void;
  transcribe(piece: SpeechPiece, options: { fast: boolean }): Promise<SpeechResult>;
  whisper?: {
    installed(): boolean;
    ready(): boolean;
    ensure(): Promise<boolean>;
    fails: number;
    lastError: string;
  };
};

export type SpeechPiece = { pcm: Uint8Array; dur?: number; file?: string | null };
export type SpeechResult = {
  lang: string;
  lines: { t: number; text: string }[];
  engine: string;
  why?: string;
};
