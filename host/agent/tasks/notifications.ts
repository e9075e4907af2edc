import { randomUUID } from "node:crypto";
import { join } from "node:path";
import type { TaskNotification } from "../../../contract";
import type { Caller } from "../../channels";
import { createSaver } from "../../storage/createSaver";
import { readRecordFile } from "../../storage/readRecordFile";
import { type Fields, hasShape } from "../../storage/shapes";
import type { Windows } from "../../windows/windows";

/** Keeps the news of finished tasks until a turn of their chat has told the model. */
export interface Notifications {
  /** a quiet one waits for the next turn and doesn't wake an idle chat */
  add(notification: Omit<TaskNotification, "id"> & { id?: string }, quiet?: boolean): Promise<void>;
  /**
   * Hands all waiting news to the turn with this token. They are kept until that turn has ended: if its page goes
   * before that, they wait again.
   */
  drain(chatId: string, turnToken: string, page: Caller): TaskNotification[];
  /** forgets what went into this turn, which has ended in good order */
  heard(chatId: string, turnToken: string): void;
  peek(chatId: string): TaskNotification[];
  clear(chatId: string): void;
  /** keeps what waits from waking the chat, since the user has stopped it */
  hush(chatId: string): void;
  /** forgets the news of a task that the model has learned of in another way */
  dropTask(taskId: string): void;
  /** tells a newly loaded page of all news that may wake a chat */
  tellAll(page: Caller): void;
}

interface Waiting {
  notification: TaskNotification;
  isQuiet: boolean;
  /** the turn that has taken the notification up, and the page that runs this turn */
  takenBy?: { turnToken: string; pageId: string };
}

/** A notification as it's stored. A quiet one also has `isQuiet`, so that it stays quiet over a restart. */
const NOTIFICATION: Fields = { id: "string", sessionId: "string", "summary?": "string" };

export async function openNotifications(
  dataDir: string,
  windows: Pick<Windows, "broadcast" | "send" | "onPageGone">,
  reportDamage: (what: string) => void,
): Promise<Notifications> {
  const path = join(dataDir, "notifications.json");
  const stored = await readRecordFile(path, reportDamage, { "*": [NOTIFICATION] });
  const queues = new Map(
    Object.entries(stored as Record<string, (TaskNotification & { isQuiet?: true })[]>).map(
      ([chatId, list]) => [
        chatId,
        list.map(({ isQuiet, ...notification }): Waiting => ({ notification, isQuiet: isQuiet === true })),
      ],
    ),
  );
  const toStored = ({ notification, isQuiet }: Waiting) =>
    isQuiet ? { ...notification, isQuiet } : notification;
  const save = createSaver(path, () =>
    JSON.stringify(Object.fromEntries([...queues].map(([chatId, queue]) => [chatId, queue.map(toStored)]))),
  );

  const waitingIn = (chatId: string) => (queues.get(chatId) ?? []).filter(({ takenBy }) => !takenBy);
  const tellGone = (sessionId: string, gone: Waiting[]) =>
    windows.broadcast("notification:drained", {
      sessionId,
      drainedIds: gone.map(({ notification }) => notification.id),
    });

  function remove(chatId: string, isGone: (waiting: Waiting) => boolean): void {
    const queue = queues.get(chatId) ?? [];
    const left = queue.filter((waiting) => !isGone(waiting));
    if (left.length === queue.length) return;
    const untaken = waitingIn(chatId).filter(isGone);
    if (untaken.length > 0) tellGone(chatId, untaken);
    if (left.length) queues.set(chatId, left);
    else queues.delete(chatId);
    save().catch((error: Error) => reportDamage(error.message));
  }

  function announce({ notification, isQuiet }: Waiting, tell: (event: Announcement) => void): void {
    if (!isQuiet) tell({ sessionId: notification.sessionId, notification });
  }
  const tellEveryone = (event: Announcement) => windows.broadcast("notification:enqueued", event);

  windows.onPageGone(({ pageId }) => {
    for (const waiting of [...queues.values()].flat())
      if (waiting.takenBy?.pageId === pageId) {
        waiting.takenBy = undefined;
        announce(waiting, tellEveryone);
      }
  });

  return {
    async add(given, quiet = false) {
      const notification = { createdAt: Date.now(), ...given, id: given.id ?? randomUUID() };
      if (!hasShape(notification, NOTIFICATION)) throw new Error("This is no notification.");
      const { id, sessionId } = notification;
      const waiting = { notification, isQuiet: quiet };
      // A notification that is added again replaces the first.
      const others = (queues.get(sessionId) ?? []).filter((other) => other.notification.id !== id);
      queues.set(sessionId, [...others, waiting]);
      await save();
      announce(waiting, tellEveryone);
    },
    drain(chatId, turnToken, { pageId }) {
      const taken = waitingIn(chatId);
      for (const waiting of taken) waiting.takenBy = { turnToken, pageId };
      if (taken.length > 0) tellGone(chatId, taken);
      return taken.map(({ notification }) => notification);
    },
    heard: (chatId, turnToken) => remove(chatId, ({ takenBy }) => takenBy?.turnToken === turnToken),
    peek: (chatId) => waitingIn(chatId).map(({ notification }) => notification),
    clear: (chatId) => remove(chatId, () => true),
    hush: (chatId) => {
      const loud = waitingIn(chatId).filter(({ isQuiet }) => !isQuiet);
      if (loud.length === 0) return;
      for (const waiting of loud) waiting.isQuiet = true;
      // The windows only know notifications that wake a chat, so these are gone for them.
      tellGone(chatId, loud);
      save().catch((error: Error) => reportDamage(error.message));
    },
    dropTask: (taskId) => {
      for (const chatId of [...queues.keys()])
        remove(chatId, ({ notification }) => notification.taskId === taskId);
    },
    tellAll: (page) => {
      for (const waiting of [...queues.values()].flat())
        if (!waiting.takenBy)
          announce(waiting, (event) => windows.send(page, "notification:enqueued", event));
    },
  };
}

interface Announcement {
  sessionId: string;
  notification: TaskNotification;
}
