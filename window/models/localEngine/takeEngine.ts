import { create } from "zustand";

interface EngineQuestion {
  /** the titles of the chats that would lose their model */
  chats: string[];
  answer(isAgreed: boolean): void;
}

/** The open question, which `EngineInUseModal` shows. */
export const useEngineQuestion = create<{ question?: EngineQuestion }>()(() => ({}));

/**
 * Runs `take`, which starts, stops or removes a model. If chats are working with the engine, the user is asked first.
 */
export async function takeEngine(take: () => Promise<unknown>): Promise<void> {
  const chats = (await window.localLlmAPI?.getWorkingChats()) ?? [];
  if (chats.length === 0 || (await ask(chats))) await take();
}

function ask(chats: string[]): Promise<boolean> {
  useEngineQuestion.getState().question?.answer(false);
  return new Promise((resolve) => {
    const answer = (isAgreed: boolean) => {
      useEngineQuestion.setState({ question: undefined });
      resolve(isAgreed);
    };
    useEngineQuestion.setState({ question: { chats, answer } });
  });
}
