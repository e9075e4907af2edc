/*
 * Gathers what this folder lends to the chat, context and engine folders, one object for each.
 * `satisfies` checks the entries against the needs types, and `Partial` allows an object to hold
 * only some of them.
 */
import type { ChatNeeds } from "../chat";
import type { ContextNeeds } from "../context";
import type { EngineNeeds } from "../engine";
import { answerInMessage, resultBeforeMessage } from "./questions/answerInMessage";
import { useQuestionDraftStore } from "./questions/questionDraftStore";
import { useQuestionHostStore } from "./questions/questionHostStore";
import { QuestionDialog } from "./views";

/** Functions for folders that can't import this one. `window/shell/connect.ts` passes them on. */

export const transcriptForChat = { resultBeforeMessage } satisfies Partial<ChatNeeds>;

export const transcriptForContext = { answerInMessage } satisfies Partial<ContextNeeds>;

export const transcriptForEngine = {
  QuestionDialog,
  // A hook, so React's rules for hooks apply; a key without hosts counts as 0.
  useQuestionHostCount: (key) => useQuestionHostStore(({ hosts }) => hosts.get(key) ?? 0),
  clearQuestionDraft: (key) => useQuestionDraftStore.getState().clearDraft(key),
} satisfies Partial<EngineNeeds>;
