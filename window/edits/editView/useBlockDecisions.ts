/*
 * Keeps the user's decisions on the changes of one file, together with the change that is
 * selected. A decision goes to fileSaveManager and, in the diff tab, also into local state at
 * once, after which the selection moves to a change that is still pending. A new saveFileStates
 * object replaces the local decisions. Once nothing is pending, a chain of timers switches the
 * file to the merged tab, unless a decision was taken back in the meantime.
 */
import { type MouseEvent, useEffect, useMemo, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { type AcceptedMap, countChanges } from "../../../contract/diffParts";
import { LogCategory, logger } from "../../logger";
import type { ChunkAction } from "../fileDiffs/types";
import type { BlockTab } from "./blockTabs";
import type { StreamBlockProps } from "./StreamBlockComponent";

/** How long the last decision on a file stays visible before the file is marked as finished. */
const FINISH_MS = 500;
const COLLAPSE_MS = 50;

interface DecisionInputs
  extends Pick<StreamBlockProps, "block" | "activeTab" | "fileSaveManager" | "saveFileStates"> {
  switchTab(tab: BlockTab, isFinished?: boolean): void;
  scrollToChange(index: number): void;
}

const log = (message: string) => logger.debug(LogCategory.RENDERER, `BLOCK: ${message}`);

export function useBlockDecisions(inputs: DecisionInputs) {
  const { block, saveFileStates, activeTab, fileSaveManager, switchTab, scrollToChange } = inputs;
  const { filename, parts } = block;
  const count = useMemo(() => countChanges(parts), [parts]);

  const [decisions, setDecisions] = useState<AcceptedMap>(saveFileStates[filename] ?? {});
  const [hostStates, setHostStates] = useState(saveFileStates);
  // Setting state during rendering makes React render again before it draws, so outdated decisions
  // don't appear. The comparison is by identity, so a new object resets the decisions even if its
  // content is equal.
  if (hostStates !== saveFileStates) {
    setHostStates(saveFileStates);
    setDecisions(saveFileStates[filename] ?? {});
  }

  // The test is for the key, not the value, because a rejected change is stored as false and is
  // decided too.
  const isPending = (index: number, map: AcceptedMap = decisions) => index < count && !(index in map);
  const pendingAfter = (from: number, map?: AcceptedMap) => {
    for (let index = from + 1; index < count; index++) if (isPending(index, map)) return index;
    return undefined;
  };
  const pendingBefore = (from: number, map?: AcceptedMap) => {
    // The minimum keeps a start beyond the last change in range: from 9 with a count of 3, the
    // search begins at index 2.
    for (let index = Math.min(from, count) - 1; index >= 0; index--) if (isPending(index, map)) return index;
    return undefined;
  };
  const allDecisionsSet = pendingAfter(-1) === undefined;
  const isFinished = useRef(allDecisionsSet);
  // Updated on each render so that the timer in finishOnceSaved sees the present state and not
  // that of the render that started it.
  isFinished.current = allDecisionsSet;

  const [selected, setSelected] = useState(0);
  // Here -1 means that no change is selected. The two conditions exclude each other, so the extra
  // render settles at once. A file without changes counts as decided.
  if (allDecisionsSet && selected !== -1) setSelected(-1);
  if (!allDecisionsSet && selected === -1) setSelected(0);
  const select = (index: number) => {
    setSelected(index);
    scrollToChange(index);
  };

  const isBusy = useRef(false);
  const frame = useRef(0);
  const finish = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(
    () => () => {
      cancelAnimationFrame(frame.current);
      clearTimeout(finish.current);
    },
    [],
  );

  const saved = useRef<Promise<unknown>>(Promise.resolve());
  const save = (saving: unknown) => {
    // Only the latest save is kept. Swallowing the rejection lets finishOnceSaved go on after a
    // failure; isFinished then tells whether the file may finish.
    saved.current = Promise.resolve(saving).catch(() => {});
  };
  /**
   * Finishes the file once its decisions are saved. If saving fails, the decisions are reset and the changes stay
   * visible.
   */
  const finishOnceSaved = async () => {
    await saved.current;
    finish.current = setTimeout(() => {
      if (!isFinished.current) return;
      switchTab("merged");
      // Both steps share one ref, so clearing it cancels whichever timer is waiting.
      finish.current = setTimeout(() => switchTab("merged", true), COLLAPSE_MS);
    }, COLLAPSE_MS);
  };

  const applyToChange = (type: ChunkAction["type"], diffInteractiveIndex: number) =>
    save(fileSaveManager.decideChange({ type, filename, diffInteractiveIndex }));

  return {
    decisions,
    allDecisionsSet,
    selected,
    select,
    // Doesn't wrap around: with nothing pending in that direction, the selection stays.
    selectPending: (direction: "up" | "down") =>
      select((direction === "up" ? pendingBefore(selected) : pendingAfter(selected)) ?? selected),

    setDecision: (index: number, accept: boolean) => {
      // A negative index arrives when nothing is selected, and a busy hook is still moving the
      // selection after the previous decision.
      if (isBusy.current || index < 0) return;
      setSelected(index);
      const next = { ...decisions, [index]: accept };
      applyToChange(accept ? "accept" : "reject", index);
      // In other tabs the decision is only passed on, and the local map follows when
      // saveFileStates changes.
      if (activeTab !== "diff") return;
      // The search uses next because decisions still lacks this choice. Later changes come first:
      // with 0 and 2 pending besides 1, deciding 1 leads to 2, and deciding 2 then leads back to
      // 0.
      const following = pendingAfter(index, next) ?? pendingBefore(index, next);
      if (following === undefined) {
        log(`every change of ${filename} is decided`);
        setDecisions(next);
        finish.current = setTimeout(() => void finishOnceSaved(), FINISH_MS);
        return;
      }
      isBusy.current = true;
      setDecisions(next);
      frame.current = requestAnimationFrame(() => {
        // Without this, a key could still act on the change that was just decided.
        flushSync(() => select(following));
        isBusy.current = false;
      });
    },
    unsetDecision: (index: number) => {
      const { [index]: _, ...others } = decisions;
      // Without this, a finish that is already scheduled could still run for a file that has a
      // pending change again.
      clearTimeout(finish.current);
      applyToChange("undo", index);
      setDecisions(others);
      select(index);
    },
    handleAcceptChanges: (event: MouseEvent) => {
      event.stopPropagation();
      // Earlier decisions survive: with three changes and { 1: false }, the result is { 0: true,
      // 1: false, 2: true }.
      const rest = Array.from({ length: count }, (_, index) => [index, decisions[index] ?? true]);
      setDecisions(Object.fromEntries(rest));
      save(fileSaveManager.decideFile({ type: "acceptRemaining", filename }));
      void finishOnceSaved();
    },
  };
}
