import type { MeetingListRow, MeetingRecord } from "../record/index.ts";

import type { ExportBases } from "./export-bases.ts";
import type { ExportedRow } from "./meeting-index.ts";
import type { Shortcuts } from "./shortcuts.ts";

/**
 * What the files of a meeting ask of the store. Each function names the few operations it calls and looks them
 * up at the call: additions to an operation, and stand-ins for it, must be reached.
 */
export type MinutesStore = {
  readonly options: { log(record: { ev: string } & Record<string, unknown>): void };
  /** The meeting's folder in the store; throws for an id that is no folder name. */
  dir(id: string): string;
  /** A row for each meeting, with all that an index says of it. */
  list(): Readonly<MeetingListRow>[];
  load(id: string): MeetingRecord;
  save(meeting: MeetingRecord, emit?: boolean): boolean;
  emit(event: "update", meeting: MeetingRecord): unknown;
  /** Decides again whether the minutes of a held meeting may be written. */
  release(meeting: MeetingRecord): void;

  exportMeeting(meeting: MeetingRecord): void;
  writeDoc(meeting: MeetingRecord): void;
  reindex(roots: (string | null)[]): void;
  rebuildIndex(root: string): void;
  allIn(root: string): ExportedRow[];

  /** The links that this run has made in the shortcut folders of each root. */
  readonly shortcuts: Map<string, Shortcuts>;

  /** The export base; empty: nothing is exported. */
  exportRoot(): string;
  readonly exportBases: ExportBases;
  /** Whether export folders lie flat. */
  isFlat(): boolean;
  /** The owner's vaults, where there are any. */
  vault: {
    ensureOrgVault?(folder: string): void;
    vaultSync?(meeting: MeetingRecord): Record<string, unknown> | null;
    vaultRemove?(meeting: MeetingRecord): void;
  };
};
