/*
 * Connects the tab store, the question state and the dialogs, so that closing can pause until the
 * user has answered. The closing functions get `ask`; its question is rendered here as a dialog,
 * whose answer settles the promise.
 */
import { useMemo } from "react";
import { useTabStoreContext } from "../../../chat";
import { ActiveWorkModal } from "./ActiveWorkModal";
import { type ClosingAnswer, type ClosingQuestion, closeGroup, closeTabs } from "./closeTabs";
import { UnsavedChangesModal } from "./UnsavedChangesModal";
import { useAsk } from "./useAsk";

/** Functions that close tabs without losing work, and the dialog in which the user decides. */
export function useTabClosing() {
  const store = useTabStoreContext();
  const { question, ask, answer } = useAsk<ClosingQuestion, ClosingAnswer>();
  // `ask` keeps its identity across renders, so the actions change only with the store.
  const actions = useMemo(
    () => ({
      closeTab: (tabId: string): Promise<void> => closeTabs(store, [tabId], ask),
      closeTabs: (tabIds: readonly string[]) => void closeTabs(store, tabIds, ask),
      closeGroup: (groupId: string) => void closeGroup(store, groupId, ask),
    }),
    [store, ask],
  );
  // Any other kind of question is about unsaved files and carries `paths`.
  const dialog =
    question?.kind === "activeWork" || question?.kind === "runningPlan" ? (
      <ActiveWorkModal work={question} onAnswer={answer} />
    ) : (
      question && <UnsavedChangesModal paths={question.paths} onAnswer={answer} />
    );
  return { ...actions, dialog };
}
