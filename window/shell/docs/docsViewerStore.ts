/*
 * Keeps which documentation page is shown and the pages behind it; opening and closing both clear
 * the history.
 */
import { create } from "zustand";

const FIRST_PAGE = "INDEX.md";

interface DocsViewerState {
  isOpen: boolean;
  docName: string;
  history: string[];
  open(name?: string): void;
  navigate(name: string): void;
  back(): void;
  close(): void;
}

export const useDocsViewerStore = create<DocsViewerState>()((set) => ({
  isOpen: false,
  docName: FIRST_PAGE,
  history: [],
  open: (docName = FIRST_PAGE) => set({ isOpen: true, docName, history: [] }),
  navigate: (docName) => set((state) => ({ docName, history: [...state.history, state.docName] })),
  back: () =>
    set(({ history }) => {
      // After going from INDEX.md to models.md the history holds INDEX.md, and back empties it
      // again. With no history the state stays as it is.
      const docName = history.at(-1);
      return docName === undefined ? {} : { docName, history: history.slice(0, -1) };
    }),
  close: () => set({ isOpen: false, docName: FIRST_PAGE, history: [] }),
}));
