import { create } from "zustand";

export type ToastAnswer = "allow" | "deny" | "always";

interface Question<Answer> {
  token: string;
  actionId: string;
  verb: string;
  /** the title of the chat that the action would change */
  chatTitle?: string;
  answer(answer: Answer): void;
}

export interface ToastQuestion extends Question<ToastAnswer> {
  /** the action's arguments, shown to the user */
  args: Record<string, unknown>;
}
export interface DestructiveQuestion extends Question<"confirm" | "decline"> {
  destructiveDetail: string;
  /** the text that the user must type to confirm */
  confirmationText?: string;
  bodyPreview?: string;
}

const MOST_PENDING = 3;

export const useCompanionConfirmationStore = create<{ pending: ToastQuestion[] }>()(() => ({ pending: [] }));
export const useCompanionDestructiveConfirmStore = create<{ pending?: DestructiveQuestion }>()(() => ({}));

/** Returns undefined when too many questions are open already. */
export function askToAllow(
  question: Omit<ToastQuestion, "token" | "answer">,
): Promise<ToastAnswer> | undefined {
  const { getState, setState } = useCompanionConfirmationStore;
  if (getState().pending.length >= MOST_PENDING) return undefined;
  const token = `cfm-${crypto.randomUUID()}`;
  return new Promise((resolve) => {
    const answer = (given: ToastAnswer) => {
      setState(({ pending }) => ({ pending: pending.filter((other) => other.token !== token) }));
      resolve(given);
    };
    setState(({ pending }) => ({ pending: [...pending, { ...question, token, answer }] }));
  });
}

/** Returns undefined when another question is open. */
export function askToConfirm(
  question: Omit<DestructiveQuestion, "token" | "answer">,
): Promise<"confirm" | "decline"> | undefined {
  const { getState, setState } = useCompanionDestructiveConfirmStore;
  if (getState().pending) return undefined;
  const token = `t3-${crypto.randomUUID()}`;
  return new Promise((resolve) => {
    const answer = (given: "confirm" | "decline") => {
      if (getState().pending?.token === token) setState({ pending: undefined });
      resolve(given);
    };
    setState({ pending: { ...question, token, answer } });
  });
}

/** Answers all open questions with no when their conversation ends: a later yes could affect another project. */
export function refuseOpenQuestions(): void {
  for (const { answer } of useCompanionConfirmationStore.getState().pending) answer("deny");
  useCompanionDestructiveConfirmStore.getState().pending?.answer("decline");
}
