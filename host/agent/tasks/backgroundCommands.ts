import { randomUUID } from "node:crypto";
import { appendFile, mkdir, open, stat, writeFile } from "node:fs/promises";
import { dirname } from "node:path";
import type { TaskStatus } from "../../../contract";
import { MOST_STORED_BYTES, type Shells } from "../commands/shells";
import type { Notifications } from "./notifications";
import { readOutput } from "./readOutput";
import { BROKEN_OFF, type Tasks } from "./tasks";

interface BackgroundCommand {
  command: string;
  cwd: string;
  env: Record<string, string>;
  chatId: string;
  toolCallId: string;
  /** returns the path of the file for the output; the path changes when the project is moved */
  outputFile(): string;
  /** called when the command has ended, or was stopped as a server is; the returned text is added to its output */
  whenEnded?(wasStopped: boolean): Promise<string>;
}

/** Commands that can keep running after the model's reply is complete. The chat is notified when they end. */
export interface BackgroundCommands {
  start(command: BackgroundCommand): Promise<{ id: string; outputFile: string }>;
}

const SHOWN_END = 2000;
const LOOK_MS = 2000;

/** Empties a command's output file whenever it has grown too long, since a server may print for weeks. */
function keepShort(outputFile: () => string, mostBytes: number): () => void {
  const look = async () => {
    const file = outputFile();
    if ((await stat(file)).size <= mostBytes) return;
    const output = await open(file, "r+");
    try {
      const notice = "[What was printed before is gone, since the output had grown too long.]\n";
      // First the notice and then the cut, so that what is printed meanwhile comes below it.
      await output.write(notice, 0);
      await output.truncate(notice.length);
    } finally {
      await output.close();
    }
  };
  const timer = setInterval(() => look().catch(() => {}), LOOK_MS).unref();
  return () => clearInterval(timer);
}

export const createBackgroundCommands = (
  shells: Shells,
  tasks: Pick<Tasks, "add" | "get" | "isAwaited" | "update">,
  notifications: Pick<Notifications, "add">,
  mostBytes = MOST_STORED_BYTES,
): BackgroundCommands => ({
  async start({ command, cwd, env, chatId, toolCallId, outputFile: whereOutputIs, whenEnded }) {
    const outputFile = whereOutputIs();
    await mkdir(dirname(outputFile), { recursive: true, mode: 0o700 });
    await writeFile(outputFile, "", { mode: 0o600 });
    const id = `command-${randomUUID().slice(0, 8)}`;
    const running = shells.run({ text: command, cwd, env, outputFile });
    const stopShortening = keepShort(whereOutputIs, mostBytes);
    running.ended.then(stopShortening, stopShortening);
    const createdAt = Date.now();
    let stopped = false;
    const stop = async () => {
      stopped = true;
      await running.stop();
      await over;
    };
    tasks.add(
      {
        id,
        type: "process",
        status: "running",
        name: command,
        sessionId: chatId,
        toolCallId,
        background: true,
        createdAt,
        outputFile,
      },
      { stop },
    );
    const over = running.ended.then(
      async ({ code, wasStopped }) => {
        const status: TaskStatus = stopped ? "cancelled" : code === 0 ? "completed" : "failed";
        const exitCode = code ?? undefined;
        const outputFile = whereOutputIs();
        const note = await whenEnded?.(wasStopped).catch(({ message }: Error) => message);
        if (note) await appendFile(outputFile, `\n${note}`);
        const { text } = await readOutput(outputFile, -SHOWN_END);
        const awaited = tasks.isAwaited(id);
        // Vantre's windows don't handle a chat's notifications while a task of the chat is running. So they must know
        // that this task has ended before they get its notification.
        tasks.update(id, { status, completedAt: Date.now(), exitCode, outputFile, result: text });
        if (awaited) return;
        const killed = code === null ? "was killed" : `ended with exit code ${code}`;
        const stop = tasks.get(id)?.isBrokenOff ? BROKEN_OFF : "was stopped";
        const end = stopped ? stop : killed;
        const news = {
          sessionId: chatId,
          taskId: id,
          type: "process_completed",
          outcome: status,
          summary: `${command.slice(0, 200)} ${end}. Output: ${outputFile}`,
          result: text,
          metadata: { exitCode, durationMs: Date.now() - createdAt },
        };
        await notifications.add(news, stopped);
      },
      (error: Error) =>
        tasks.update(id, { status: "failed", completedAt: Date.now(), result: error.message }),
    );
    return { id, outputFile };
  },
});
