import { Worker, type WorkerOptions } from "node:worker_threads";

/** Every file that runs in a thread of its own; the build makes a program of each. */
export type WorkerProgram = "taskWorker" | "projectWorker" | "tokenWorker" | "mcpWorker" | "modelWorker";

/** What a thread has loaded takes memory that an idle program shouldn't hold; after this long without work it ends. */
export const REST_MS = 30_000;

/** Starts a program beside this one: the built file, or its source where the tests run from source. */
export function startWorker(program: WorkerProgram, options: WorkerOptions = {}): Worker {
  if (import.meta.url.endsWith(".js"))
    return new Worker(new URL(`./${program}.js`, import.meta.url), options);
  const source = new URL(`./${program}.ts`, import.meta.url).href;
  return new Worker(
    `import("tsx/esm/api").then(({ register }) => { register(); return import(${JSON.stringify(source)}); })`,
    { ...options, eval: true },
  );
}
