/*
 * Counts how many views currently show each question, so one view closing doesn't hide that others
 * remain.
 */
import { create } from "zustand";

interface QuestionHostStore {
  /** the number of views that show each question */
  hosts: ReadonlyMap<string, number>;
  add(key: string): void;
  remove(key: string): void;
}

export const useQuestionHostStore = create<QuestionHostStore>()((set) => {
  const change = (key: string, by: number) =>
    set(({ hosts }) => {
      const count = (hosts.get(key) ?? 0) + by;
      // Copied, since subscribers to `hosts` notice only a new map.
      const changed = new Map(hosts);
      if (count > 0) changed.set(key, count);
      else changed.delete(key);
      return { hosts: changed };
    });
  return { hosts: new Map(), add: (key) => change(key, 1), remove: (key) => change(key, -1) };
});
