import { createNeeds } from "../core";

interface NoticeServices {
  /** reads a background task again from the host */
  reconcileTaskFromMain(taskId: string): Promise<unknown>;
}

export const { needs, connect: connectNotices } = createNeeds<NoticeServices>("notices");
