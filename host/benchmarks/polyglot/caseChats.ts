import { resolve } from "node:path";
import type { Caller } from "../../channels";
import { assertModel } from "../assertModel";
import type { BenchmarkNeeds } from "../needs";

/**
 * Thrown if no window of Vantre is open that could run the benchmark's chats. The benchmark is then paused, and the
 * current exercise doesn't count as failed.
 */
export class NoWindow extends Error {}

const ANSWER_MS = 30_000;

/** Something that a window was asked to do in a chat. The benchmark waits until it's done. */
interface Question {
  page: Caller;
  settle(failure?: Error): void;
  /** Starts the time limit for the window's answer. The time doesn't count while the chat's model is working. */
  startClock(): void;
  stopClock(): void;
}

/**
 * A benchmark gives a model programming exercises ("cases"), each in a chat of its own. One of Vantre's windows runs
 * these chats. This asks the window to do so, waits for its answers, and limits what the chats may do.
 */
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
    /**
     * Calls `send`, which asks the window to do something in the chat. Then waits until `answer` is called for this
     * chat. If that takes too long, rejects with the error `silence`.
     */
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
