import { create } from "zustand";
import { type PendingNotifications, pendingNotifications } from "./pendingNotifications";
import { type TransientToasts, transientToasts } from "./transientToasts";

interface NotificationQueueState extends PendingNotifications, TransientToasts {
  /** grows with every change of the notifications or the toasts */
  _revision: number;
}

/** What a chat has yet to hear of its background tasks, and the short notices on screen. */
export const useNotificationQueueStore = create<NotificationQueueState>()((set, get) => ({
  _revision: 0,
  ...pendingNotifications(set, get),
  ...transientToasts(set, get),
}));
