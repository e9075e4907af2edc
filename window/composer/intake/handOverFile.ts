import { offer } from "../../bridge";
import { i18n } from "../../i18n";
import { useNotificationQueueStore } from "../../notices";

/** Attaches a file to the message of the chat that is in front; without one, the user is told. */
export function handOverFile(detail: { file: File } | { filePath: string }): void {
  if (!offer("vantre-attach-file", detail))
    useNotificationQueueStore.getState().showTransientError(i18n.t("chat:input.error.noActiveChat"));
}
