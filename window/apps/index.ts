/**
 * The apps tab. The host installs and serves the apps (`host/apps/`). Their list is in `window/routines/apps/`.
 *
 * - `gallery/` is where the user finds, installs and manages apps.
 * - `shell/` shows one open app, in a frame with an origin of its own. `AppWebviewHealth` decides when to reload it.
 *   `showApp.ts` and the host's policies limit which addresses the frame can open, and `guardKeyboard.ts` keeps it from
 *   taking the focus.
 * - `notifications/` shows the apps' messages to the user, and counts the unread ones.
 */
export { initAppNotificationListener, useAppUnreadCount } from "./notifications/attentionStore";
export * from "./views";
