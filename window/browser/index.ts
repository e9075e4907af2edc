/**
 * Web pages in tabs and beside chats. The pages run in the host's browser (`host/browser/`).
 *
 * - `webView/` shows the picture of a page, and sends the page what the user does.
 * - `tab/` has the toolbar and the loading state. `device/` shows a page at another screen size.
 * - `landing/` covers a page that is blank or couldn't be loaded.
 * - `layers/` places the pages in their pane.
 */
export { followBrowser } from "./followBrowser";
export { hasDockedBrowser } from "./layers/hasDockedBrowser";
export { BrowserLayers } from "./views";
