import { createNeeds } from "../core";

interface NoticeServices {
  /** reads a background task anew from the host */
  reconcileTaskFromMain(taskId: string): Promise<unknown>;
}

export const { needs, connect: connectNotices } = createNeeds<NoticeServices>("notices");
