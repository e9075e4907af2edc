import { countChanges } from "../../../contract/diffParts";
import type { EditOutcome } from "../../context";
import { findBlockDiff } from "./chatDiffs";
import { fileStateStore } from "./fileStateStore";

/** The outcome of an edit that a reply proposed as text; undefined if the edit is no longer known. */
export function editOutcome(messageId: string, filepath: string): EditOutcome | undefined {
  for (const messages of fileStateStore.getState()._chatToDiffMap.values()) {
    const diff = findBlockDiff(messages.get(messageId), filepath);
    if (!diff) continue;
    const { status, currState = {}, diffMergeResults } = diff;
    if (status === "error" || diffMergeResults?.searchReplaceErrors?.length) return "failed";
    const accepted = Object.values(currState).filter(Boolean).length;
    if (!accepted) return "proposed";
    return accepted < countChanges(diffMergeResults?.diffPartsList ?? []) ? "madeInPart" : "made";
  }
  return undefined;
}
