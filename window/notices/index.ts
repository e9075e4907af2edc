export { connectNotices } from "./needs";
export { useNotificationQueueStore } from "./notificationQueueStore";
export { showSaveFailedToast } from "./showSaveFailedToast";
export { TransientErrorToasts } from "./TransientErrorToasts";
