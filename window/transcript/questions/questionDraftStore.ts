import { create } from "zustand";
import type { QuestionItem } from "../../../contract";
import { keepOverReload } from "../../core";

/** Stands for an answer of the user's own. With its null character it can't equal an option's label. */
export const OTHER = "\0other";

/** Unfinished answers, by the index of their question. */
export interface QuestionDraft {
  activeTab: number;
  /** the chosen label, or several labels in the order in which they were chosen */
  selections: Record<number, string | string[]>;
  otherTexts: Record<number, string>;
  freeTexts: Record<number, string>;
}

interface QuestionDraftStore {
  drafts: Readonly<Record<string, QuestionDraft>>;
  getDraft(key: string): QuestionDraft | undefined;
  /** adds the draft unless there is one already */
  ensureDraft(key: string, draft: QuestionDraft): void;
  clearDraft(key: string): void;
  setActiveTab(key: string, index: number): void;
  setSelection(key: string, question: number, value: string | string[]): void;
  setOtherText(key: string, question: number, text: string): void;
  setFreeText(key: string, question: number, text: string): void;
}

export const createQuestionDraft = (questions: readonly QuestionItem[]): QuestionDraft => ({
  activeTab: 0,
  selections: Object.fromEntries(questions.map(({ multiSelect }, index) => [index, multiSelect ? [] : ""])),
  otherTexts: {},
  freeTexts: {},
});

/** Keeps unfinished answers when their dialog disappears, until the question is answered or no longer needed. */
export const useQuestionDraftStore = create<QuestionDraftStore>()((set, get) => {
  const change = (key: string, edit: (draft: QuestionDraft) => Partial<QuestionDraft>) => {
    const draft = get().drafts[key];
    if (draft) set(({ drafts }) => ({ drafts: { ...drafts, [key]: { ...draft, ...edit(draft) } } }));
  };
  return {
    // A question outlives a reload of the window, so the answers that the user has begun do too.
    drafts: keepOverReload("questionDrafts", () => get().drafts) ?? {},
    getDraft: (key) => get().drafts[key],
    ensureDraft: (key, draft) => {
      if (!get().drafts[key]) set(({ drafts }) => ({ drafts: { ...drafts, [key]: draft } }));
    },
    clearDraft: (key) => {
      if (!get().drafts[key]) return;
      const { [key]: _, ...drafts } = get().drafts;
      set({ drafts });
    },
    setActiveTab: (key, activeTab) => change(key, () => ({ activeTab })),
    setSelection: (key, question, value) =>
      change(key, ({ selections }) => ({ selections: { ...selections, [question]: value } })),
    setOtherText: (key, question, text) =>
      change(key, ({ otherTexts }) => ({ otherTexts: { ...otherTexts, [question]: text } })),
    setFreeText: (key, question, text) =>
      change(key, ({ freeTexts }) => ({ freeTexts: { ...freeTexts, [question]: text } })),
  };
});
