/*
 * Runs command lines in the system's shell, either waiting for the end or streaming the output to
 * a page under an id. The map of jobs holds a streaming command from its start to its end, so that
 * `kill` and `close` can abort it. Commands of `runOnce` aren't in the map, so `close` doesn't end
 * them.
 */
import { randomUUID } from "node:crypto";
import type { Caller } from "../channels";
import type { Windows } from "../windows/windows";
import { runProgram } from "./runProgram";

/**
 * Runs the shell commands that Vantre's window sends to set up a benchmark: they build its Docker image and clone its
 * exercises.
 */
export function createShellCommands(windows: Windows) {
  const jobs = new Map<string, AbortController>();
  return {
    async runOnce(command: string, { cwd, timeoutMs }: { cwd?: string; timeoutMs?: number } = {}) {
      const { stdout, stderr, exitCode, timedOut } = await runProgram(command, [], {
        shell: true,
        cwd,
        timeoutMs,
      });
      // Only a timeout throws; a failing command is returned with its exit code.
      if (timedOut) throw new Error(`The command didn't end within ${timeoutMs} ms.`);
      return { stdout, stderr, exitCode };
    },
    runStreaming(page: Caller, command: string, cwd?: string): string {
      const id = randomUUID();
      const job = new AbortController();
      jobs.set(id, job);
      const onOutput = (data: string) => windows.send(page, "bgcmd:data", { id, data });
      // A failed start or an abort becomes a last line of output and a null exit code, so the page
      // still learns that the job has ended.
      void runProgram(command, [], { shell: true, cwd, signal: job.signal, onOutput })
        .catch((error: Error) => {
          onOutput(`${error.message}\n`);
          return { exitCode: null };
        })
        .then(({ exitCode }) => {
          jobs.delete(id);
          windows.send(page, "bgcmd:exit", { id, exitCode });
        });
      return id;
    },
    kill: (id: string) => jobs.get(id)?.abort(),
    close: () => {
      for (const job of jobs.values()) job.abort();
    },
  };
}
