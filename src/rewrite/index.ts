export { ENGINE_HOSTS, type EngineHosts } from "./engines.ts";
export { createRewrite, type Rewrite, type RewriteDeps } from "./rewrite.ts";
