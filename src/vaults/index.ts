export { noteNames } from "./note-names.ts";
export { ensureOrgVault, obsidianInstalled, obsidianUri } from "./org-vault.ts";
export { syncVaults } from "./sync-vaults.ts";
export { createVaults } from "./vault-sync.ts";
