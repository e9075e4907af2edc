import { useContext, useMemo } from "react";
import { useStore } from "zustand";
import { useShallow } from "zustand/react/shallow";
import type { TabStore } from "./access";
import { TabStoreContext } from "./TabProvider";
import type { Tab, TabActions, TabGroup, TabStoreFields, TabStoreState } from "./types";

function useShownStore(hook: string): TabStore {
  const store = useContext(TabStoreContext);
  if (!store) throw new Error(`${hook} must be inside <TabProvider>`);
  return store;
}

export const useTabStoreContext = (): TabStore => useShownStore("useTabStoreContext");

/** If the selector returns a list or an object, the view only redraws when its content changes. */
export const useTabStore = <Slice>(selector: (state: TabStoreState) => Slice): Slice =>
  useStore(useShownStore("useTabStore"), useShallow(selector));

/** The tab store's actions. They are the same object as long as the store is the same. */
export function useTabActions(): TabActions {
  const store = useShownStore("useTabActions");
  return useMemo(() => store.getInitialState(), [store]);
}

const useField = <Name extends keyof TabStoreFields>(name: Name): TabStoreFields[Name] =>
  useStore(useShownStore("useTabStore"), (state) => state[name]);

export const useTabs = (): Tab[] => useField("tabs");
export const useTabGroups = (): TabGroup[] => useField("tabGroups");
export const useActiveTabId = (): string | null => useField("activeTabId");
export const useActiveTabIdByPane = (): Record<string, string | null> => useField("activeTabIdByPane");
export const useUnsavedFiles = (): ReadonlySet<string> => useField("unsavedFiles");
export const useIsWaitingForInitialChat = (): boolean => useField("isWaitingForInitialChat");
export const useDockedBrowserTabs = (): Record<string, string> => useField("dockedBrowserTabs");
