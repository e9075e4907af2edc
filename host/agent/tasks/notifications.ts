import { randomUUID } from "node:crypto";
import { join } from "node:path";
import type { TaskNotification } from "../../../contract";
import type { Caller } from "../../channels";
import { createSaver } from "../../storage/createSaver";
import { readRecordFile } from "../../storage/readRecordFile";
import { type Fields, hasShape } from "../../storage/shapes";
import type { Windows } from "../../windows/windows";

/**
 * When a background task of a chat ends, a notification tells the chat's model. This keeps each notification until the
 * chat itself contains it. A turn is the work on one reply of the chat.
 */
export interface Notifications {
  /**
   * Normally a notification starts a new turn if the chat is idle. A quiet one doesn't: the model reads it in the next
   * turn that the user starts.
   */
  add(notification: Omit<TaskNotification, "id"> & { id?: string }, quiet?: boolean): Promise<void>;
  /**
   * Returns all waiting notifications, so that this turn tells the model. If the page (one loaded window of Vantre) that
   * runs the turn closes before the chat contains them, they wait for another turn again.
   */
  drain(chatId: string, turnToken: string, page: Caller): TaskNotification[];
  /**
   * Called when the chat contains the notifications that a turn has taken. Removes them, since the model reads them there
   * from then on, even if this turn breaks off.
   */
  told(chatId: string, turnToken: string): void;
  peek(chatId: string): TaskNotification[];
  clear(chatId: string): void;
  /** makes the chat's waiting notifications quiet, since the user has stopped the chat */
  hush(chatId: string): void;
  /** removes a task's notifications, since the model already knows the result */
  dropTask(taskId: string): void;
  /** sends all waiting notifications that aren't quiet to a newly loaded page */
  sendAllTo(page: Caller): void;
}

interface Waiting {
  notification: TaskNotification;
  isQuiet: boolean;
  /** the turn that has taken the notification, and the page that runs this turn */
  takenBy?: { turnToken: string; pageId: string };
}

/** The fields of a stored notification. A quiet one also has `isQuiet`. */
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
      const others = (queues.get(sessionId) ?? []).filter((other) => other.notification.id !== id);
      queues.set(sessionId, [...others, waiting]);
      // If the disk is full, the chat is told all the same.
      await save().catch((error: Error) => reportDamage(error.message));
      announce(waiting, tellEveryone);
    },
    drain(chatId, turnToken, { pageId }) {
      const taken = waitingIn(chatId);
      for (const waiting of taken) waiting.takenBy = { turnToken, pageId };
      if (taken.length > 0) tellGone(chatId, taken);
      return taken.map(({ notification }) => notification);
    },
    told: (chatId, turnToken) => remove(chatId, ({ takenBy }) => takenBy?.turnToken === turnToken),
    peek: (chatId) => waitingIn(chatId).map(({ notification }) => notification),
    clear: (chatId) => remove(chatId, () => true),
    hush: (chatId) => {
      const loud = waitingIn(chatId).filter(({ isQuiet }) => !isQuiet);
      if (loud.length === 0) return;
      for (const waiting of loud) waiting.isQuiet = true;
      // Vantre's windows only know of notifications that aren't quiet, so they must forget those that have become
      // quiet.
      tellGone(chatId, loud);
      save().catch((error: Error) => reportDamage(error.message));
    },
    dropTask: (taskId) => {
      for (const chatId of [...queues.keys()])
        remove(chatId, ({ notification }) => notification.taskId === taskId);
    },
    sendAllTo: (page) => {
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
