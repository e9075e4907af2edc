import { useNotificationQueueStore } from "./notificationQueueStore";

export function showSaveFailedToast(path: string): void {
  const fileName = path.split(/[/\\]/).pop();
  useNotificationQueueStore.getState().showTransientError(`Couldn't save change to ${fileName}`);
}
