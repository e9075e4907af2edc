import { mkdir, readdir, readFile, rm } from "node:fs/promises";
import { join } from "node:path";
import type { BackgroundTask, TaskStatus } from "../../../contract";
import type { Caller } from "../../channels";
import { replaceFile } from "../../storage/replaceFile";
import { type Fields, hasShape } from "../../storage/shapes";
import type { Windows } from "../../windows/windows";

interface TaskControl {
  /** resolves when the task has ended */
  stop(): Promise<void>;
  /** the task goes on in the background, and the tool call that has waited for its end returns now */
  toBackground?(): void;
  /** gives a running agent another message */
  tell?(text: string): void;
}

/** The background commands and the agents that chats have started, including those that have ended. */
export interface Tasks {
  /** tasks that were running when the program last ended without stopping them, for example because it crashed */
  readonly interrupted: BackgroundTask[];
  add(task: BackgroundTask, control: TaskControl): void;
  /** changes a task and tells Vantre's windows, which hear of small changes at most once a second */
  update(taskId: string, change: Partial<BackgroundTask>): void;
  get(taskId: string): BackgroundTask | null;
  list(chatId?: string): BackgroundTask[];
  control(taskId: string): TaskControl | undefined;
  /** resolves when the task is over or the signal ends the wait */
  wait(taskId: string, signal: AbortSignal): Promise<void>;
  /** whether a call of `wait` is waiting for the task. If so, the chat needs no notification when the task ends. */
  isAwaited(taskId: string): boolean;
  countInBackground(): number;
  stopAll(chatId?: string, which?: (task: BackgroundTask) => boolean): Promise<void>;
  /** Stops a chat's tasks and deletes their records, except those of agents whose chats are in `keptAgents`. */
  remove(chatId: string, keptAgents?: ReadonlySet<string>): Promise<void>;
  sendAllTo(page: Caller): Promise<void>;
  saved(): Promise<void>;
  /** stops all tasks because the program ends */
  close(): Promise<void>;
}

export const BROKEN_OFF = "was broken off when Vantre ended";

export const lastSteps = ({ toolHistory = [] }: Pick<BackgroundTask, "toolHistory">): string =>
  ["Last steps:", ...toolHistory.slice(-20).map(({ name, preview = "" }) => `${name} ${preview}`)].join("\n");

const PROGRESS_MS = 1000;
const MOST_KEPT = 300;
const TOLD_AT_ONCE = 20;

export const isOver = ({ status }: { status: TaskStatus }): boolean =>
  status !== "running" && status !== "queued";

/** Opens the stored tasks. Finished ones are kept, since the model may still ask for them later. */
export async function openTasks(dataDir: string, windows: Windows): Promise<Tasks> {
  const folder = join(dataDir, "tasks");
  const tasks = new Map<string, BackgroundTask>();
  const controls = new Map<string, TaskControl>();
  const waiting = new Map<string, Set<() => void>>();
  const progress = new Map<string, NodeJS.Timeout>();
  const writes = new Map<string, Promise<unknown>>();
  let isClosing = false;

  const fileOf = (id: string) => join(folder, `${id}.json`);
  function store(task: BackgroundTask): void {
    const before = writes.get(task.id) ?? Promise.resolve();
    const write = before.then(() => replaceFile(fileOf(task.id), JSON.stringify(task))).catch(() => {});
    writes.set(task.id, write);
    write.then(() => writes.get(task.id) === write && writes.delete(task.id));
  }

  await mkdir(folder, { recursive: true });
  const interrupted: BackgroundTask[] = [];
  for (const stored of await readStored(folder)) {
    const task: BackgroundTask = isOver(stored)
      ? stored
      : { ...stored, status: "cancelled", completedAt: Date.now(), isBrokenOff: true };
    tasks.set(task.id, task);
    if (task === stored) continue;
    interrupted.push(task);
    store(task);
  }

  const announce = (task: BackgroundTask) => {
    clearTimeout(progress.get(task.id));
    progress.delete(task.id);
    windows.broadcast("task:status-changed", { task });
  };

  const self: Tasks = {
    interrupted,
    add(task, control) {
      tasks.set(task.id, task);
      controls.set(task.id, control);
      windows.broadcast("task:registered", { task });
      store(task);
      for (const old of [...tasks.values()].slice(0, -MOST_KEPT))
        if (isOver(old)) {
          tasks.delete(old.id);
          rm(fileOf(old.id), { force: true }).catch(() => {});
        }
    },
    update(taskId, change) {
      const before = tasks.get(taskId);
      if (!before || isOver(before)) return;
      const task = { ...before, ...change };
      if (isClosing && task.status === "cancelled") task.isBrokenOff = true;
      tasks.set(taskId, task);
      if (task.status === before.status && task.background === before.background) {
        if (!progress.has(taskId))
          progress.set(
            taskId,
            setTimeout(() => announce(tasks.get(taskId) ?? task), PROGRESS_MS),
          );
        return;
      }
      announce(task);
      store(task);
      if (!isOver(task)) return;
      controls.delete(taskId);
      for (const end of [...(waiting.get(taskId) ?? [])]) end();
      waiting.delete(taskId);
    },
    get: (taskId) => tasks.get(taskId) ?? null,
    list: (chatId) => [...tasks.values()].filter((task) => !chatId || task.sessionId === chatId),
    control: (taskId) => controls.get(taskId),
    wait: (taskId, signal) =>
      new Promise((resolve) => {
        const task = tasks.get(taskId);
        if (!task || isOver(task) || signal.aborted) return resolve();
        const waiters = waiting.get(taskId) ?? new Set();
        waiting.set(taskId, waiters);
        const end = () => {
          waiters.delete(end);
          signal.removeEventListener("abort", end);
          resolve();
        };
        waiters.add(end);
        signal.addEventListener("abort", end, { once: true });
      }),
    isAwaited: (taskId) => (waiting.get(taskId)?.size ?? 0) > 0,
    countInBackground: () => self.list().filter((task) => task.background && !isOver(task)).length,
    async stopAll(chatId, which = () => true) {
      const running = self.list(chatId).filter((task) => !isOver(task) && which(task));
      await Promise.all(running.map((task) => controls.get(task.id)?.stop()));
    },
    async remove(chatId, keptAgents) {
      await self.stopAll(chatId);
      for (const { id, sessionId, childSessionId = "" } of self.list()) {
        if (childSessionId !== chatId && (sessionId !== chatId || keptAgents?.has(childSessionId))) continue;
        tasks.delete(id);
        windows.broadcast("task:removed", { taskId: id });
        await writes.get(id);
        await rm(fileOf(id), { force: true });
      }
    },
    async sendAllTo(page) {
      for (const [index, task] of [...tasks.values()].entries()) {
        windows.send(page, "task:registered", { task });
        if (index % TOLD_AT_ONCE === 0) await new Promise(setImmediate);
      }
    },
    close() {
      isClosing = true;
      return self.stopAll();
    },
    saved: async () => {
      await Promise.all(writes.values());
    },
  };
  return self;
}

const STORED: Fields = {
  id: "string",
  sessionId: "string",
  status: "string",
  createdAt: "number",
  "name?": "string",
  "result?": "string",
  "outputFile?": "string",
  "toolHistory?": [{ name: "string" }],
};

async function readStored(folder: string): Promise<BackgroundTask[]> {
  const names = (await readdir(folder)).filter((name) => name.endsWith(".json"));
  const tasks = await Promise.all(
    names.map((name) =>
      readFile(join(folder, name), "utf8")
        .then((text) => JSON.parse(text) as BackgroundTask)
        .catch(() => null),
    ),
  );
  return tasks
    .filter((task): task is BackgroundTask => hasShape(task, STORED))
    .sort((a, b) => a.createdAt - b.createdAt);
}
