export { setConnectionTexts } from "./connectionNotice";
export { contentAddress } from "./contentAddress";
export { type Bridge, createBridge } from "./createBridge";
export { decodeHtml } from "./decodeHtml";
export { askBeforeLeaving } from "./leavePage";
export { showNotice } from "./notice";
export { openNewWindow } from "./ownEvents";
export { CONNECTION_LOST, type Transport } from "./transport";
