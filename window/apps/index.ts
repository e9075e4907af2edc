/**
 * The tab of local apps. The host installs and serves them (`host/apps/`); their list lies in `window/routines`.
 *
 * - `gallery/`: finding, installing and managing apps.
 * - `shell/`: one open app. It runs in a frame on an origin of its own, which `AppWebviewHealth` keeps alive.
 *   What holds it is never its own page: `showApp.ts` and the host's policies say where that can go, and
 *   `guardKeyboard.ts` when it has the keyboard.
 * - `notifications/`: what apps tell the user, and what is still unread.
 */
export { initAppNotificationListener, useAppUnreadCount } from "./notifications/attentionStore";
export * from "./views";
