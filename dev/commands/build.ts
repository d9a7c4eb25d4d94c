// `npm run build` makes the application as a packaged shell runs it, in dist/application.
import { buildRelease } from "../build/release.ts";

await buildRelease(process.cwd(), "dist/application");
console.log("dist/application holds the application: package.json names its start.");
