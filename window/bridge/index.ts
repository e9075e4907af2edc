export { type Bridge, createBridge } from "./createBridge";
export { contentOrigin } from "./publish";
export type { ConnectionState } from "./socketTransport";
export type { Transport } from "./transport";
