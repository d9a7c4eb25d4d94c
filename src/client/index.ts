export type * from "./api/account-shapes.ts";
export type { Api } from "./api/api.ts";
export { ApiError } from "./api/api-error.ts";
export type * from "./api/commitment-shapes.ts";
export type * from "./api/meeting-shapes.ts";
