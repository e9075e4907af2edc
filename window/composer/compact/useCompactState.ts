/*
 * Works out whether a chat's history can be compacted, or else the first reason that prevents it.
 * Messages and branch selections feed a memoized target search, whose result ranks below a running
 * compaction, a missing model and a running answer.
 */
import { useDeferredValue, useMemo } from "react";
import { useChatStore } from "../../chat";
import { resolveCompactTarget } from "../../context";
import { useSessionIsGeneratingSelector, useSessionMessagesSelector } from "../../transcript";
import { useComposer } from "../chatInput/composerContext";
import { useComposerState } from "../chatInput/composerStore";

/** Whether the chat can be summarized now, or why not. */
export type CompactState = "summarizing" | "noModel" | "generating" | "nothingNew" | "tooShort" | "possible";

/**
 * One shared object, since a new `{}` from the selector would differ each time and rerun the memo
 * below.
 */
const NO_SELECTIONS: Record<string, string> = {};

export function useCompactState(chatId: string): CompactState {
  const isCompacting = useComposerState(chatId, "isCompacting");
  const isGenerating = useSessionIsGeneratingSelector();
  const { mergePreset, effectivePreset } = useComposer().models;
  // Deferred, since searching the messages of a long chat takes time.
  const messages = useDeferredValue(useSessionMessagesSelector(), []);
  const selections = useChatStore(
    (state) => state._stateBySession.get(chatId)?.branchSelections ?? NO_SELECTIONS,
  );
  const target = useMemo(
    () => (isGenerating || messages.length === 0 ? "none" : resolveCompactTarget(messages, selections).kind),
    [messages, selections, isGenerating],
  );

  // The order matters: while generating, `target` is "none", so testing it before `isGenerating`
  // would report "tooShort".
  if (isCompacting) return "summarizing";
  if (!mergePreset && !effectivePreset) return "noModel";
  if (isGenerating) return "generating";
  if (target === "nothing-new") return "nothingNew";
  return target === "none" ? "tooShort" : "possible";
}
