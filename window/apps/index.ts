/**
 * The tab of local apps. The host installs and serves them (`host/apps/`); their list lies in `window/routines`.
 *
 * - `gallery/`: finding, installing and managing apps.
 * - `shell/`: one open app. It runs in a frame on an origin of its own, which `AppWebviewHealth` keeps alive.
 *   `showApp.ts` and the host's policies limit where the frame can go, and `guardKeyboard.ts` keeps it from taking the
 *   keyboard.
 * - `notifications/`: what apps tell the user, and what is still unread.
 */
export { initAppNotificationListener, useAppUnreadCount } from "./notifications/attentionStore";
export * from "./views";
