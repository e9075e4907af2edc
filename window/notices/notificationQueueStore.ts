import { create } from "zustand";
import { type PendingNotifications, pendingNotifications } from "./pendingNotifications";
import { type TransientToasts, transientToasts } from "./transientToasts";

interface NotificationQueueState extends PendingNotifications, TransientToasts {
  /** increases with every change of the notifications or toasts */
  _revision: number;
}

/** Notifications about background tasks that the chats haven't read yet, and the short notices on screen. */
export const useNotificationQueueStore = create<NotificationQueueState>()((set, get) => ({
  _revision: 0,
  ...pendingNotifications(set, get),
  ...transientToasts(set, get),
}));
