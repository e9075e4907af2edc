export { contentAddress } from "./contentAddress";
export { type Bridge, createBridge } from "./createBridge";
export { CONNECTION_LOST, type Transport } from "./transport";
