import { i18n } from "../i18n";
import { useNotificationQueueStore } from "../notices";

/** Tells the user when a download from a web page has ended. */
export function followBrowser(): void {
  const { ipc } = window.hostAPI;
  ipc.on("browser:download-ended", (_event, { name, path }) => {
    const { showTransientToast } = useNotificationQueueStore.getState();
    if (path) showTransientToast(i18n.t("common:webView.downloaded", { path }), "info");
    else showTransientToast(i18n.t("common:webView.downloadFailed", { name }), "error");
  });
}
