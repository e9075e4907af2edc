import { randomUUID } from "node:crypto";
import { join } from "node:path";
import type { TaskNotification } from "../../../contract";
import { createSaver } from "../../storage/createSaver";
import { readRecordFile } from "../../storage/readRecordFile";
import { type Fields, hasShape } from "../../storage/shapes";
import type { Windows } from "../../windows/windows";

/** News of finished tasks that wait for a chat's next turn. */
export interface Notifications {
  /** a quiet one waits for the next turn and doesn't wake an idle chat */
  add(notification: Omit<TaskNotification, "id"> & { id?: string }, quiet?: boolean): Promise<void>;
  /** answers and removes in one step, since two windows may ask */
  drain(chatId: string): TaskNotification[];
  peek(chatId: string): TaskNotification[];
  clear(chatId: string): void;
  /** the model has learned of this task another way */
  dropTask(taskId: string): void;
}

const NOTIFICATION: Fields = { id: "string", sessionId: "string", "summary?": "string" };

export async function openNotifications(
  dataDir: string,
  windows: Windows,
  reportDamage: (what: string) => void,
): Promise<Notifications> {
  const path = join(dataDir, "notifications.json");
  const queues = new Map(
    Object.entries(
      (await readRecordFile(path, reportDamage, { "*": [NOTIFICATION] })) as Record<
        string,
        TaskNotification[]
      >,
    ),
  );
  const save = createSaver(path, () => JSON.stringify(Object.fromEntries(queues)));

  function remove(chatId: string, gone: (notification: TaskNotification) => boolean): TaskNotification[] {
    const queue = queues.get(chatId) ?? [];
    const removed = queue.filter(gone);
    if (!removed.length) return [];
    const left = queue.filter((notification) => !removed.includes(notification));
    if (left.length) queues.set(chatId, left);
    else queues.delete(chatId);
    save().catch((error: Error) => reportDamage(error.message));
    windows.broadcast("notification:drained", { sessionId: chatId, drainedIds: removed.map(({ id }) => id) });
    return removed;
  }

  return {
    async add(given, quiet = false) {
      const notification = { createdAt: Date.now(), ...given, id: given.id ?? randomUUID() };
      if (!hasShape(notification, NOTIFICATION)) throw new Error("This is no notification.");
      const { sessionId } = notification;
      queues.set(sessionId, [...(queues.get(sessionId) ?? []), notification]);
      await save();
      if (!quiet) windows.broadcast("notification:enqueued", { sessionId, notification });
    },
    drain: (chatId) => remove(chatId, () => true),
    peek: (chatId) => queues.get(chatId) ?? [],
    clear: (chatId) => void remove(chatId, () => true),
    dropTask: (taskId) => {
      for (const chatId of [...queues.keys()])
        remove(chatId, (notification) => notification.taskId === taskId);
    },
  };
}
