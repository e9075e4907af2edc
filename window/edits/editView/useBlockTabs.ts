/*
 * Holds the shown tab of each file. chooseTabs picks the tabs at first and again whenever a
 * block's state changes; it is also told which files the user has chosen a tab for.
 */
import { useEffect, useRef, useState } from "react";
import { type BlockTab, type BlockTabs, chooseTabs } from "./blockTabs";
import type { ReviewFileBlock } from "./types";

export function useBlockTabs(blocks: readonly ReviewFileBlock[]) {
  const chosenByUser = useRef(new Set<string>());
  const [tabs, setTabs] = useState<BlockTabs>(() => chooseTabs(blocks, {}, new Set(), true));
  // Joined into a string so that the effect compares content; a new blocks array with equal states
  // triggers nothing.
  const states = blocks.map(({ filename, state }) => `${filename}\0${state}`).join("\0");
  const shownStates = useRef(states);

  // biome-ignore lint/correctness/useExhaustiveDependencies: only a changed state chooses new tabs
  useEffect(() => {
    // The initial tabs were already chosen from these states, so the first run is skipped.
    if (shownStates.current === states) return;
    shownStates.current = states;
    setTabs((current) => chooseTabs(blocks, current, chosenByUser.current, false));
  }, [states]);

  return {
    /** a text that changes whenever a block's state does */
    states,
    tabOf: (filename: string): BlockTab => tabs[filename] ?? "raw",
    chooseTab: (filename: string, tab: BlockTab) => {
      chosenByUser.current.add(filename);
      setTabs((current) => ({ ...current, [filename]: tab }));
    },
  };
}
