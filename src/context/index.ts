export { readChromeProfiles } from "./chrome-profiles.ts";
export { type Contexts, contextsIn, loadContexts } from "./contexts.ts";
export { chooseNotesStore, type NotesStore } from "./notes-store.ts";
export { type ContextInput, resolve } from "./resolve.ts";
