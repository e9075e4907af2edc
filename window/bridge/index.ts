export { contentAddress } from "./contentAddress";
export { type Bridge, createBridge } from "./createBridge";
export { askBeforeLeaving } from "./leavePage";
export { showNotice } from "./notice";
export { openNewWindow } from "./ownEvents";
export { CONNECTION_LOST, type Transport } from "./transport";
