import { create } from "zustand";
import type { QuestionItem } from "../../../contract";

/** Stands among the chosen labels for an answer of the user's own. No model can offer an option of that name. */
export const OTHER = "\0other";

/** Unfinished answers, each by the place of its question. */
export interface QuestionDraft {
  activeTab: number;
  /** a label, or for several choices the labels in the order in which they were chosen */
  selections: Record<number, string | string[]>;
  otherTexts: Record<number, string>;
  freeTexts: Record<number, string>;
}

interface QuestionDraftStore {
  drafts: Readonly<Record<string, QuestionDraft>>;
  getDraft(key: string): QuestionDraft | undefined;
  /** keeps a draft that is there */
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

/** Answers that survive their dialog, until it's answered or gone for good. */
export const useQuestionDraftStore = create<QuestionDraftStore>()((set, get) => {
  const change = (key: string, edit: (draft: QuestionDraft) => Partial<QuestionDraft>) => {
    const draft = get().drafts[key];
    if (draft) set(({ drafts }) => ({ drafts: { ...drafts, [key]: { ...draft, ...edit(draft) } } }));
  };
  return {
    drafts: {},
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
