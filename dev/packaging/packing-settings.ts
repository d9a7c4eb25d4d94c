import type { PermissionTexts } from "./permission-texts.ts";

/**
 * All settings of the packing tool that we use; a new one gets its line here. The tool itself is there only for whoever
 * packs, and this list lets every check of the sources see a key that it doesn't know.
 */
export type PackingSettings = {
  appId: string;
  productName: string;
  artifactName: string;
  directories: { output: string; buildResources: string };
  electronVersion: string;
  /** A folder with the shell's program, in place of the one that the tool fetches. */
  electronDist: string | undefined;
  npmRebuild: boolean;
  publish: null;
  files: string[];
  asarUnpack: string[];
  electronLanguages: string[];
  extraResources: ExtraFile[];
  /** What another program can still make of the shell's program. */
  electronFuses: {
    runAsNode: boolean;
    enableNodeOptionsEnvironmentVariable: boolean;
    enableNodeCliInspectArguments: boolean;
    onlyLoadAppFromAsar: boolean;
    enableEmbeddedAsarIntegrityValidation: boolean;
  };
  protocols: { name: string; schemes: string[] }[];
  mac: {
    target: Target<"dmg", "arm64">[];
    icon: string;
    category: string;
    fileAssociations: FileAssociation[];
    extraResources: ExtraFile[];
    /** What is added to the application's Info.plist, by the names of macOS. */
    extendInfo: PermissionTexts & {
      CFBundleDisplayName: string;
      LSHasLocalizedDisplayName: boolean;
      LSUIElement: boolean;
      NSUserNotificationAlertStyle: "alert";
    };
    entitlements: string;
    entitlementsInherit: string;
    hardenedRuntime: boolean;
    identity: string | undefined;
  };
  dmg: { title: string; writeUpdateInfo: boolean };
  win: { target: Target<"nsis", "x64">[]; icon: string; fileAssociations: FileAssociation[] };
  nsis: { shortcutName: string; uninstallDisplayName: string; differentialPackage: boolean };
};

type ExtraFile = { from: string; to: string };
type Target<Form, Processor> = { target: Form; arch: Processor[] };
export type FileAssociation = { ext: string; name: string; description: string; role: string; icon: string };
