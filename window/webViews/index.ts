// The window's live web views by tab, and the answers to what the host asks of them. `window/browser` makes the views.
// They are kept here since the tabs, which that folder builds on, ask whether a page is still there.
export { installBrowserBridge } from "./browserBridge";
export { type WebView, webviewRegistry } from "./webviewRegistry";
