// The window's live web views by tab, and the answers to what the host asks of them. It lies below the tabs,
// which ask whether a page is still there; `window/browser` makes the views.
export { installBrowserBridge } from "./browserBridge";
export { type WebView, webviewRegistry } from "./webviewRegistry";
