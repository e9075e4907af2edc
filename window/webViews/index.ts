// The window's web views by tab, and the answers to the host's requests about them. `window/browser` creates the
// views. They are registered here because the tabs need them too, and can't import `window/browser`.
export { installBrowserBridge } from "./browserBridge";
export { type WebView, webviewRegistry } from "./webviewRegistry";
