// Web pages in tabs, and beside a chat. A page runs in the host's browser (`host/browser/`): `webView/` draws its
// pictures and sends it what the user does. `tab/` is the toolbar and the state of a load, `device/` the frame
// for another screen size, `landing/` what covers a blank or failed page, and `layers/` their place in a pane.
export { followBrowser } from "./followBrowser";
export { hasDockedBrowser } from "./layers/hasDockedBrowser";
export { BrowserLayers } from "./views";
