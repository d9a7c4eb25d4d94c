import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import type { Desktop } from "../../src/desktop/index.ts";

const NONCE = 12;
const TAG = 16;

/**
 * A developer's stand-in for the system's key store: it really encrypts, but with a key that lies in a file, which
 * only its owner may read.
 */
export function createKeyStore(keyFile: () => string): Desktop["keyStore"] {
  function key(): Buffer {
    const file = keyFile();
    if (!existsSync(file)) {
      mkdirSync(dirname(file), { recursive: true });
      writeFileSync(file, randomBytes(32), { mode: 0o600, flag: "wx" });
    }
    return readFileSync(file);
  }
  return {
    available: () => true,
    encrypt(text) {
      const nonce = randomBytes(NONCE);
      const cipher = createCipheriv("aes-256-gcm", key(), nonce);
      const sealed = Buffer.concat([cipher.update(text, "utf8"), cipher.final()]);
      return new Uint8Array(Buffer.concat([nonce, cipher.getAuthTag(), sealed]));
    },
    decrypt(data) {
      const all = Buffer.from(data);
      const cipher = createDecipheriv("aes-256-gcm", key(), all.subarray(0, NONCE), { authTagLength: TAG });
      cipher.setAuthTag(all.subarray(NONCE, NONCE + TAG));
      return cipher.update(all.subarray(NONCE + TAG), undefined, "utf8") + cipher.final("utf8");
    },
  };
}
