/*
 * Sums up an edit as one outcome and supplies the icon and tooltip for each. `outcomeOf` derives
 * the outcome from the edit's status, parts and decisions; the two records are then indexed by it.
 * The tooltip of a failed merge also needs the edit itself, to list the reasons.
 */
import type { ReactNode } from "react";
import { FileEditOutcome } from "../../chat";
import { i18n } from "../../i18n";
import { CheckIcon, ClockIcon, ErrorIcon, type Icon, MinusIcon, UndoIcon, WarningIcon } from "../../kit";
import { refusalMessage } from "../editView/mergeErrors";
import type { FileDiff } from "../fileDiffs/types";
import { MergeErrorType } from "../searchReplace/types";

export function outcomeOf({ status, diffMergeResults, currState }: FileDiff): FileEditOutcome {
  if (status === "done") {
    const parts = diffMergeResults?.diffPartsList ?? [];
    // An edit whose parts are all unchanged text, or that has no parts, proposes nothing.
    if (!parts.some(({ added, removed }) => added || removed)) return FileEditOutcome.NO_EDITS;
    // The presence of a decision counts, not its value, so {0: false} also gives HAS_USER_CHANGES.
    const isDecided = Object.keys(currState ?? {}).length > 0;
    return isDecided ? FileEditOutcome.HAS_USER_CHANGES : FileEditOutcome.NO_USER_CHANGES;
  }
  if (status === "early-exit") return FileEditOutcome.EARLY_EXIT;
  if (status === "save-conflict") return FileEditOutcome.SAVE_CONFLICT;
  // Takes all remaining statuses, "streaming" and "merging" among them, so the result is
  // meaningful once the edit has ended.
  return FileEditOutcome.MERGE_FAIL;
}

export const fileEditOutcomeIcon: Record<FileEditOutcome, Icon> = {
  no_user_changes: CheckIcon,
  has_user_changes: UndoIcon,
  merge_fail: ErrorIcon,
  no_edits: MinusIcon,
  save_conflict: WarningIcon,
  early_exit: ClockIcon,
};

const { t } = i18n;

/**
 * Functions rather than texts, so that each translation is looked up when a tooltip is needed and
 * not when the module loads.
 */
export const FILE_EDIT_OUTCOME_TOOLTIPS: Record<FileEditOutcome, (diff?: FileDiff) => ReactNode> = {
  no_user_changes: () => t("chat:fileEdit.acceptFileEdits"),
  has_user_changes: () => t("chat:fileEdit.undoFileEdits"),
  merge_fail: (diff) => <MergeFailure diff={diff} />,
  no_edits: () => t("chat:fileEdit.noProposedEdits"),
  save_conflict: () => t("chat:fileEdit.foundConflictingEdits"),
  early_exit: () => t("chat:fileEdit.responseTerminatedEarly"),
};

/**
 * The set drops repeated reasons: two blocks that both fail with NO_MATCH give one line.
 * `MergeFailure` relies on this, as it uses the reasons as React keys.
 */
export const mergeFailureReasons = (diff: FileDiff | undefined): string[] => [
  ...new Set(
    (diff?.diffMergeResults?.searchReplaceErrors ?? []).map(({ errorType }) => mergeErrorText(errorType)),
  ),
];

function MergeFailure({ diff }: { diff?: FileDiff }) {
  return (
    <div>
      <strong>{t("chat:fileEdit.mergeFailWarning")}</strong>
      {mergeFailureReasons(diff).map((reason) => (
        <div key={reason}>{reason}</div>
      ))}
    </div>
  );
}

/**
 * A type without a message of its own is shown as its raw name.
 */
function mergeErrorText(type: string): string {
  if (type === MergeErrorType.NO_MATCH) return t("chat:fileEdit.errors.noMatch");
  if (type === MergeErrorType.NO_PAIRS) return t("chat:fileEdit.errors.noPairs");
  if (type === MergeErrorType.ADV_SEARCH_FAILED) return t("chat:fileEdit.errors.advSearchFailed");
  return refusalMessage(type) ?? type;
}
