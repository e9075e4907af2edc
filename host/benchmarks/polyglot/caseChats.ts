import { resolve } from "node:path";
import type { Caller } from "../../channels";
import { assertModel } from "../assertModel";
import type { BenchmarkNeeds } from "../needs";

/** No window can run the chats of the benchmark. That doesn't count as a failure of its cases. */
export class NoWindow extends Error {}

const ANSWER_MS = 30_000;

interface Question {
  page: Caller;
  settle(failure?: Error): void;
  /** starts the time limit for the answer; it's stopped while a turn of the chat is running */
  startClock(): void;
  stopClock(): void;
}

/** Lets a window run the chats of a benchmark's cases, and limits what those chats may do. */
export function createCaseChats({ windows, projects, turns, agent }: BenchmarkNeeds) {
  const questions = new Map<string, Question>();
  const modelsByChat = new Map<string, string[]>();

  // These chats get no tools, since nobody is there to consent, and a tool could read the solution.
  agent.tools.addRule((tools, user) => {
    const models = modelsByChat.get(user.chatId ?? "");
    if (!models) return tools;
    try {
      if (user.signal) assertModel(user, models);
    } catch (error) {
      questions.get(user.chatId ?? "")?.settle(error as Error);
      throw error;
    }
    return [];
  });
  turns.onTurn({
    admitted: ({ chatId }) => questions.get(chatId)?.stopClock(),
    ended: ({ chatId }) => questions.get(chatId)?.startClock(),
  });
  windows.onPageGone(({ pageId }) => {
    for (const { page, settle } of questions.values()) if (page.pageId === pageId) settle(new NoWindow());
  });

  const pagesOf = (project: string): Caller[] =>
    windows.list().filter(({ windowId }) => {
      const shown = projects.of(windowId)?.folder;
      return shown && resolve(shown) === resolve(project);
    });

  return {
    pagesOf,
    /** Lets a chat use only these models and no tools, until the returned function is called. */
    guard(chatId: string, models: string[]): () => void {
      modelsByChat.set(chatId, models);
      return () => void modelsByChat.delete(chatId);
    },
    /** Asks the window with `send`, and waits for the answer. Rejects with `silence` if none comes in time. */
    ask: (
      chat: { page: Caller; project: string; chatId: string; signal: AbortSignal },
      silence: Error,
      send: () => void,
    ) =>
      new Promise<void>((answered, failed) => {
        const { page, project, chatId, signal } = chat;
        signal.throwIfAborted();
        const showsProject = () => pagesOf(project).some(({ pageId }) => pageId === page.pageId);
        if (!showsProject()) throw new NoWindow();
        let clock: NodeJS.Timeout | undefined;
        const cancel = () => question.settle(signal.reason);
        const question: Question = {
          page,
          stopClock: () => clearTimeout(clock),
          startClock() {
            clearTimeout(clock);
            clock = setTimeout(() => question.settle(silence), ANSWER_MS);
          },
          settle(failure) {
            clearTimeout(clock);
            questions.delete(chatId);
            signal.removeEventListener("abort", cancel);
            // The window writes the model's edits into the files. If the window has left the project, these edits are
            // lost.
            if (!showsProject()) failed(new NoWindow());
            else if (failure) failed(failure);
            else answered();
          },
        };
        questions.set(chatId, question);
        signal.addEventListener("abort", cancel);
        question.startClock();
        send();
      }),
    answer: (chatId: string | undefined, failure?: Error) => questions.get(chatId ?? "")?.settle(failure),
  };
}

export type CaseChats = ReturnType<typeof createCaseChats>;
