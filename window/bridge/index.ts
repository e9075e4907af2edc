export { contentAddress } from "./contentAddress";
export { type Bridge, createBridge } from "./createBridge";
export type { Transport } from "./transport";
