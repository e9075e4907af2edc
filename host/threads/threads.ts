import { stat } from "node:fs/promises";
import { availableParallelism } from "node:os";
import { REST_MS, startTaskProcess, startWorker, type TaskRunner } from "./startWorker";
import type { Task, TaskOrder, TaskReport } from "./task";

/** Runs heavy work outside the host's event loop. */
export interface Threads {
  run<Arguments extends unknown[], Result>(
    task: Task<(...args: Arguments) => Result | Promise<Result>>,
    ...args: Arguments
  ): Promise<Result>;
  close(): Promise<void>;
}

interface Job {
  task: Task;
  args: unknown[];
  resolve(result: unknown): void;
  reject(error: Error): void;
}

/** A worker thread, or a separate process that is used in the same way. */
interface Thread {
  worker: TaskRunner;
  job?: Job;
  loaded?: string;
  /** ends the thread when its task takes too long, or when it had no task for a while */
  timer?: NodeJS.Timeout;
}

/** At most this many processes run quick tasks, and as many others run slow ones. Each process may take much memory. */
const MOST_PROCESSES = 2;
const LARGE_BYTES = 1024 ** 2;

export function createThreads(size = Math.max(1, Math.min(4, availableParallelism() - 1))): Threads {
  const threads = createPool(size, () => startWorker("taskWorker"));
  const quick = createPool(MOST_PROCESSES, () => startTaskProcess());
  const slow = createPool(MOST_PROCESSES, () => startTaskProcess());
  async function poolFor({ apart }: Task, source: unknown): Promise<Threads> {
    if (!apart) return threads;
    const isSlow = apart === "slow" || (apart === "by size" && (await sizeOf(source)) > LARGE_BYTES);
    return isSlow ? slow : quick;
  }
  return {
    run: (task, ...args) => poolFor(task, args[0]).then((pool) => pool.run(task, ...args)),
    close: async () => void (await Promise.all([threads, quick, slow].map((pool) => pool.close()))),
  };
}

/** The size of a file or of bytes. An unreadable file counts as empty, since its task will report the error. */
const sizeOf = async (source: unknown): Promise<number> =>
  typeof source === "string"
    ? stat(source).then(
        ({ size }) => size,
        () => 0,
      )
    : (source as Uint8Array).byteLength;

function createPool(size: number, startRunner: () => TaskRunner): Threads {
  const waiting: Job[] = [];
  const threads = new Set<Thread>();

  function next(): void {
    const inUse = [...threads].flatMap(({ job }) => job?.task.loads ?? []);
    const place = waiting.findIndex(({ task }) => !inUse.includes(task.loads ?? ""));
    if (place < 0) return;
    const idle = [...threads].filter(({ job }) => !job);
    let thread = idle.find(({ loaded }) => loaded === waiting[place].task.loads) ?? idle.at(0);
    if (!thread && threads.size < size) thread = start();
    if (!thread) return;
    begin(thread, waiting.splice(place, 1)[0]);
    next();
  }

  function start(): Thread {
    const thread: Thread = { worker: startRunner() };
    threads.add(thread);
    thread.worker.on("message", (report: TaskReport) => {
      const { job } = thread;
      rest(thread);
      if ("error" in report) job?.reject(new Error(report.error));
      else job?.resolve(report.result);
      next();
    });
    thread.worker.on("error", (error) => end(thread, error));
    thread.worker.on("exit", () => end(thread, new Error("The thread has ended.")));
    return thread;
  }

  function begin(thread: Thread, job: Job): void {
    const { name, limitMs, loads } = job.task;
    clearTimeout(thread.timer);
    thread.job = job;
    thread.loaded ??= loads;
    thread.timer = setTimeout(
      () => end(thread, new Error(`${name} took longer than ${limitMs / 1000} s.`)),
      limitMs,
    );
    thread.worker.ref();
    thread.worker.postMessage({ name, args: job.args } satisfies TaskOrder);
  }

  /** Lets an idle thread wait for its next task, without keeping the program alive. */
  function rest(thread: Thread): void {
    clearTimeout(thread.timer);
    thread.job = undefined;
    thread.worker.unref();
    thread.timer = setTimeout(() => end(thread), REST_MS).unref();
  }

  function end(thread: Thread, reason = new Error("The thread was ended.")): Promise<unknown> {
    if (!threads.delete(thread)) return Promise.resolve();
    clearTimeout(thread.timer);
    thread.job?.reject(reason);
    next();
    return thread.worker.terminate();
  }

  return {
    run: (task, ...args) =>
      new Promise((resolve, reject) => {
        waiting.push({ task, args, resolve: resolve as (result: unknown) => void, reject });
        next();
      }),
    close: async () => {
      for (const { reject } of waiting.splice(0)) reject(new Error("The program is quitting."));
      await Promise.all([...threads].map((thread) => end(thread)));
    },
  };
}
