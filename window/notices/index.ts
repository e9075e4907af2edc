export { useNotificationQueueStore } from "./notificationQueueStore";
export { ALL_FILES, saveFailedText, showSaveFailedToast } from "./showSaveFailedToast";
export { TransientErrorToasts } from "./TransientErrorToasts";
export { useTaskRegistryStore } from "./taskRegistryStore";
