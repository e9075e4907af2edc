/*
 * Bundles the question dialog and access to the question stores for the engine.
 */
import type { EngineNeeds } from "../engine";
import { QuestionDialog } from "./questions/QuestionDialog";
import { useQuestionDraftStore } from "./questions/questionDraftStore";
import { useQuestionHostStore } from "./questions/questionHostStore";

/** For `connectEngine`. */
export const transcriptForEngine = {
  QuestionDialog,
  // This is a hook and needs a rendering component; `clearQuestionDraft` reads the store directly
  // and can run in any callback.
  useQuestionHostCount: (key) => useQuestionHostStore(({ hosts }) => hosts.get(key) ?? 0),
  clearQuestionDraft: (key) => useQuestionDraftStore.getState().clearDraft(key),
} satisfies Partial<EngineNeeds>;
