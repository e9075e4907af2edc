export { connectNotices } from "./needs";
export { useNotificationQueueStore } from "./notificationQueueStore";
export { showSaveFailedToast } from "./showSaveFailedToast";
export { TransientErrorToasts } from "./TransientErrorToasts";
export type { ToastLevel, TransientToast } from "./transientToasts";
