/**
 * The window's end of the contract: objects such as `window.hostAPI`, whose members are made from the
 * channels' types, over one WebSocket (`socketTransport.ts`).
 *
 * A window gives and gets whole histories of chats, but only changes travel: `historyCopies.ts` keeps the last
 * copy of each.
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
