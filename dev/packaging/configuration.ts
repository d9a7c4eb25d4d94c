import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Language } from "../../src/words/language.ts";
import type { FileAssociation, PackingSettings } from "./packing-settings.ts";
import { infoStrings, permissionTexts } from "./permission-texts.ts";

export type BrandRecord = Record<"name" | "display" | "displayAr" | "releaseBundleId" | "docType", string>;

type Given = {
  brand: BrandRecord;
  /** The folder of the icons. */
  resources: string;
  output: string;
  /** A folder for what is written here and packed from there. */
  written: string;
  shellVersion: string;
  /** The licences of what others have made. */
  credits: string;
  /** A folder with the shell's program; without it the tool fetches that. */
  shellProgram: string | undefined;
  /** A certificate is there to sign with. */
  signed: boolean;
};

/** What the hardened runtime lets the application do. */
const RIGHTS = [
  "com.apple.security.cs.allow-jit",
  "com.apple.security.device.audio-input",
  "com.apple.security.personal-information.calendars",
];

/**
 * What the packing tool is told. It takes its output and resources folders for its own and leaves them out of the
 * application without a word, so neither lies where the application keeps its files.
 */
export function packingConfiguration(given: Given): PackingSettings {
  const { brand, written, resources, output, signed } = given;
  const rights = join(written, "rights.plist");
  writeMacTexts(brand, written, rights);
  const icon = (name: string) => join(resources, name);
  const meetings = (picture: string): FileAssociation => ({
    ext: "meeting",
    name: brand.docType,
    description: brand.docType,
    role: "Viewer",
    icon: icon(picture),
  });

  return {
    appId: brand.releaseBundleId,
    productName: brand.name,
    artifactName: `${brand.name}-\${version}-\${arch}.\${ext}`,
    directories: { output, buildResources: resources },
    electronVersion: given.shellVersion,
    electronDist: given.shellProgram,
    npmRebuild: false,
    publish: null,
    files: ["**/*"],
    // Nothing outside the shell can read or run what lies inside the archive.
    asarUnpack: ["helper/**", "engine/**", "src/call-rules.json", "src/platform/win32/call-rules.json"],
    // A bare "en" would keep the shell's British English, too, which lacks the texts that are written here.
    electronLanguages: ["en-US", "ar"],
    extraResources: [{ from: given.credits, to: "Credits.html" }],
    // Another program could otherwise start the application with a script of its own, and record with the permission
    // that the person gave to this one.
    electronFuses: {
      runAsNode: false,
      enableNodeOptionsEnvironmentVariable: false,
      enableNodeCliInspectArguments: false,
      onlyLoadAppFromAsar: true,
      enableEmbeddedAsarIntegrityValidation: true,
    },
    protocols: [{ name: brand.display, schemes: ["quorvane"] }],
    mac: {
      target: [{ target: "dmg", arch: ["arm64"] }],
      icon: icon("icon.icns"),
      category: "public.app-category.productivity",
      fileAssociations: [meetings("document.icns")],
      extraResources: [{ from: join(written, "languages"), to: "." }],
      extendInfo: {
        ...permissionTexts("en"),
        // The system shows a name of the person's language only where this one is the file's own.
        CFBundleDisplayName: brand.name,
        LSHasLocalizedDisplayName: true,
        LSUIElement: true,
        // Banners go after seconds, with the question whether the meeting is over.
        NSUserNotificationAlertStyle: "alert",
      },
      entitlements: rights,
      entitlementsInherit: rights,
      hardenedRuntime: signed,
      // Without a certificate the application still has to carry a seal, or this processor doesn't run it.
      identity: signed ? undefined : "-",
    },
    dmg: { title: brand.display, writeUpdateInfo: false },
    win: {
      target: [{ target: "nsis", arch: ["x64"] }],
      icon: icon("icon.ico"),
      fileAssociations: [meetings("document.ico")],
    },
    nsis: { shortcutName: brand.display, uninstallDisplayName: brand.display, differentialPackage: false },
  };
}

function writeMacTexts(brand: BrandRecord, written: string, rights: string): void {
  const names: Record<Language, string> = { en: brand.display, ar: brand.displayAr };
  for (const lang of ["en", "ar"] as const) {
    const folder = join(written, "languages", `${lang}.lproj`);
    mkdirSync(folder, { recursive: true });
    const shown = { CFBundleDisplayName: names[lang], CFBundleName: names[lang] };
    writeFileSync(join(folder, "InfoPlist.strings"), infoStrings({ ...shown, ...permissionTexts(lang) }));
  }
  const keys = RIGHTS.map((right) => `  <key>${right}</key>\n  <true/>\n`).join("");
  writeFileSync(
    rights,
    `<?xml version="1.0" encoding="UTF-8"?>\n<plist version="1.0">\n<dict>\n${keys}</dict>\n</plist>\n`,
  );
}
