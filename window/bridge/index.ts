/**
 * The window's side of the contract: objects such as `window.hostAPI`, whose members are built from the
 * channels' types. They use one WebSocket to the host (`socketTransport.ts`).
 *
 * Callers pass and get whole histories of chats, but only changes are transferred, based on the copies in
 * `historyCopies.ts`.
 */

export { hostConnected, isHostConnected, onHostLost } from "./connected";
export { setConnectionTexts } from "./connectionNotice";
export { contentAddress } from "./contentAddress";
export { type Bridge, createBridge } from "./createBridge";
export { decodeHtml } from "./decodeHtml";
export { askBeforeLeaving, reloadPage } from "./leavePage";
export { nextTask } from "./nextTask";
export { setNoticeLanguage, showNotice } from "./notice";
export { openNewWindow } from "./ownEvents";
export { hear, offer, type RaisedEvent, raise, type WindowEvents } from "./raise";
export { CONNECTION_LOST, type Transport } from "./transport";
export { windowId } from "./windowId";
