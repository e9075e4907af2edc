import type { EngineNeeds } from "../engine";
import { useQuestionDraftStore } from "./questions/questionDraftStore";
import { useQuestionHostStore } from "./questions/questionHostStore";
import { QuestionDialog } from "./views";

/** What lower folders use of this one. They can't import it, so `window/shell/connect.ts` passes it to them. */

export const transcriptForEngine = {
  QuestionDialog,
  useQuestionHostCount: (key) => useQuestionHostStore(({ hosts }) => hosts.get(key) ?? 0),
  clearQuestionDraft: (key) => useQuestionDraftStore.getState().clearDraft(key),
} satisfies Partial<EngineNeeds>;
