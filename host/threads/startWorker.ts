import { Worker, type WorkerOptions } from "node:worker_threads";
import { fork } from "../system/spawn";
import type { TaskReport } from "./task";

/** The source files of the programs that run in threads of their own. The build makes one JavaScript file of each. */
const SOURCES = {
  taskWorker: "../taskWorker.ts",
  projectWorker: "../files/project/projectWorker.ts",
  tokenWorker: "../files/tokens/tokenWorker.ts",
  mcpWorker: "../mcp/mcpWorker.ts",
  modelWorker: "../models/modelWorker.ts",
};
export type WorkerProgram = keyof typeof SOURCES;

/** A thread ends after this long without work, which frees its memory. */
export const REST_MS = 30_000;

/** Starts a program in a thread: the built file, or the source if the host runs from source. */
export function startWorker(program: WorkerProgram, options: WorkerOptions = {}): Worker {
  if (import.meta.url.endsWith(".js"))
    return new Worker(new URL(`./${program}.js`, import.meta.url), options);
  const source = new URL(SOURCES[program], import.meta.url).href;
  return new Worker(
    `import("tsx/esm/api").then(({ register }) => { register(); return import(${JSON.stringify(source)}); })`,
    { ...options, eval: true },
  );
}

/** A thread or a process that runs tasks. These are the members that both have. */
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

/**
 * Starts a separate process that runs tasks. If the process takes more than `mostMemory` bytes, it ends itself
 * (`taskWorker.ts`).
 */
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
