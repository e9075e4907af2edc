import { i18n } from "../i18n";
import { useNotificationQueueStore } from "../notices";

const raise = (name: string, detail?: object) => window.dispatchEvent(new CustomEvent(name, { detail }));

/** What the host tells of its browser that belongs to no single tab. */
export function followBrowser(): void {
  const { ipc } = window.hostAPI;
  ipc.on("browser:download-ended", (_event, { name, path }) => {
    const { showTransientToast } = useNotificationQueueStore.getState();
    if (path) showTransientToast(i18n.t("common:webView.downloaded", { path }), "info");
    else showTransientToast(i18n.t("common:webView.downloadFailed", { name }), "error");
  });
  ipc.on("webview-forwarded-shortcut", (_event, { key }) => {
    if (key === "open-settings") raise("open-settings");
    if (key === "tab-next" || key === "tab-prev")
      raise("webview-tab-nav", { direction: key.replace("tab-", "") });
  });
}
