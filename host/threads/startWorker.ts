import { Worker, type WorkerOptions } from "node:worker_threads";
import { fork } from "../system/spawn";
import type { TaskReport } from "./task";

/** Every program that runs in a thread of its own, and its source. The build makes a file of each. */
const SOURCES = {
  taskWorker: "../taskWorker.ts",
  projectWorker: "../files/project/projectWorker.ts",
  tokenWorker: "../files/tokens/tokenWorker.ts",
  mcpWorker: "../mcp/mcpWorker.ts",
  modelWorker: "../models/modelWorker.ts",
};
export type WorkerProgram = keyof typeof SOURCES;

/** A thread ends after this long without work, to free the memory that its loaded code takes. */
export const REST_MS = 30_000;

/** Starts a program in a thread: its built file, or its source where the host itself runs from source. */
export function startWorker(program: WorkerProgram, options: WorkerOptions = {}): Worker {
  if (import.meta.url.endsWith(".js"))
    return new Worker(new URL(`./${program}.js`, import.meta.url), options);
  const source = new URL(SOURCES[program], import.meta.url).href;
  return new Worker(
    `import("tsx/esm/api").then(({ register }) => { register(); return import(${JSON.stringify(source)}); })`,
    { ...options, eval: true },
  );
}

/** The members of `Worker` that a pool uses. A process with the same members can be used instead of a thread. */
export interface TaskRunner {
  postMessage(order: object): void;
  on(event: "message", listener: (report: TaskReport) => void): unknown;
  on(event: "error", listener: (error: Error) => void): unknown;
  on(event: "exit", listener: () => void): unknown;
  ref(): void;
  unref(): void;
  terminate(): Promise<unknown>;
}

const MOST_MEMORY = 2 * 1024 ** 3;

/** Starts a process for tasks. A guard in `taskWorker.ts` ends it when it takes more than `mostMemory` bytes. */
export function startTaskProcess(mostMemory = MOST_MEMORY): TaskRunner {
  const isBuilt = import.meta.url.endsWith(".js");
  const program = new URL(isBuilt ? "./taskWorker.js" : SOURCES.taskWorker, import.meta.url);
  const child = fork(program, [String(mostMemory)], {
    execArgv: isBuilt ? [] : ["--import", "tsx"],
    // Sends bytes as they are; the default would turn them into JSON.
    serialization: "advanced",
    stdio: ["ignore", "ignore", "ignore", "ipc"],
  });
  return {
    postMessage: (order) => child.send(order),
    on: (event: string, listener: (news: never) => void) => child.on(event, listener as () => void),
    ref() {
      child.ref();
      child.channel?.ref();
    },
    unref() {
      child.unref();
      child.channel?.unref();
    },
    terminate: async () => child.kill("SIGKILL"),
  };
}
