/*
 * Draws an edited file as a row with an outcome button, a summary that can be clicked, a
 * description and an optional preview. The outer component gives the memoized inner row handlers
 * that never change, and these call the newest props. The inner row then derives from the edit's
 * status and outcome what can be clicked, what is previewed and whether a failure replaces the
 * description.
 */
import { type MouseEvent, memo, useRef, useState } from "react";
import type { FileEditOutcome } from "../../chat";
import { openClickedFile, toShownPath } from "../../files";
import { useTranslation } from "../../i18n";
import { ChevronDownIcon, lazyView, Spinner, Tooltip } from "../../kit";
import type { LineChanges } from "../diffParts/countDiffLineChanges";
import { editedFilePath } from "../fileDiffs/editedFilePath";
import { EDIT_DESCRIPTION_PLACEHOLDER, type FileDiff } from "../fileDiffs/types";
import { copyOfDiff, isAlike } from "../fileDiffs/useFileDiff";
import { useIsReverted } from "../review/reviewChangesStore";
import styles from "./FileDiffRow.module.css";
import { FILE_EDIT_OUTCOME_TOOLTIPS, fileEditOutcomeIcon, mergeFailureReasons } from "./fileEditOutcomes";
import { LineCounts } from "./LineCounts";
import { toDisplayText } from "./toDisplayText";

/**
 * The preview's code is imported only when a row first draws it.
 */
const HistoricalDiffView = lazyView(async () => (await import("./HistoricalDiffView")).HistoricalDiffView);

export interface FileDiffRowProps {
  diff: FileDiff;
  actionState?: FileEditOutcome;
  diffSummary?: LineChanges;
  /** why the edit wasn't made; shown instead of its line counts and description */
  failure?: string;
  isExpanded: boolean;
  onToggleExpanded(): void;
  onAccept(): void;
  onUndo(): void;
  onOpenDiffView?(): void;
  isOperationPending: boolean;
  /** whether the edit belongs to an older message */
  isHistorical: boolean;
  hideActionButton?: boolean;
  /** whether the user has allowed or refused the edit, and chosen among its changes */
  isPermissionFinalized?: boolean;
  /** the project's folder */
  currentPath?: string | null;
}

/**
 * One edited file of a reply: its state, its description, and a preview of its changes. Each edit updates all rows of
 * the reply. The handlers stay the same objects, so that only the changed row is drawn again.
 */
export function FileDiffRow(props: FileDiffRowProps) {
  // Updated on each render, so the fixed handlers below reach the current callbacks even if the
  // inner row skipped that render.
  const latest = useRef(props);
  latest.current = props;
  // State with an initializer makes this object once per mounted row. The handlers look up
  // `latest.current` when called, not when created.
  const [handlers] = useState(() => ({
    onToggleExpanded: () => latest.current.onToggleExpanded(),
    onAccept: () => latest.current.onAccept(),
    onUndo: () => latest.current.onUndo(),
    onOpenDiffView: () => latest.current.onOpenDiffView?.(),
  }));
  // The fixed handlers are spread after the props to replace the originals. `onOpenDiffView` is
  // passed on only if the caller gave one, because the row chooses what a click does by whether it
  // exists.
  return (
    <Row
      {...props}
      {...handlers}
      diff={copyOfDiff(props.diff)}
      onOpenDiffView={props.onOpenDiffView && handlers.onOpenDiffView}
    />
  );
}

/**
 * `isAlike` compares the old and new props here, in place of React's own shallow comparison. A
 * prop that it treats as unchanged doesn't lead to a redraw.
 */
const Row = memo((props: FileDiffRowProps) => {
  const { diff, actionState, diffSummary, isExpanded, isHistorical, onOpenDiffView } = props;
  const { t } = useTranslation();
  const { status, diffId } = diff;
  // Every status but these two counts as processed, including errors and edits that were cut off.
  const isProcessed = status !== "streaming" && status !== "merging";
  const canPreview = isProcessed && actionState !== "early_exit" && actionState !== "no_edits";
  // A reason from the caller wins. Otherwise the reasons of a failed merge are joined, and if
  // there are none, the result is an empty string and the row shows its usual description.
  const failure = props.failure ?? (status === "error" && mergeFailureReasons(diff).join(" "));
  const isReverted = useIsReverted(diffId);
  const fullPath = editedFilePath(props.currentPath, diffId);
  const path = toShownPath(props.currentPath, fullPath);
  // Opens the full path, while the row shows the shorter one from `toShownPath`.
  const openFile = () => void openClickedFile(fullPath, { chatId: diffId.chatId });
  // With `onOpenDiffView`, a click shows the changes instead of the file, since the file may not have them yet.
  const open = canPreview && ((!isHistorical && onOpenDiffView) || openFile);

  // Stops the click here, so that an element around the row doesn't also react to it.
  const toggle = (event: MouseEvent) => {
    event.stopPropagation();
    props.onToggleExpanded();
  };

  // Built once and used either inside a button or in a plain block, depending on whether the row
  // can be opened. Line counts appear only for a finished edit that neither failed nor was
  // reverted.
  const summary = (
    <>
      {!isProcessed && (
        <em className={styles.working}>
          {t(status === "merging" ? "chat:fileEdit.merging" : "chat:fileEdit.streaming")}
        </em>
      )}
      {status === "done" && !failure && !isReverted && diffSummary && <LineCounts {...diffSummary} />}
      <span className={isProcessed ? styles.path : `${styles.path} ${styles.working}`} title={path}>
        <bdi dir="ltr">
          {path}
          {!isProcessed && "..."}
        </bdi>
      </span>
      {isReverted && <span className={styles.reverted}>{t("chat:review.reverted")}</span>}
    </>
  );

  return (
    <div className={styles.frame}>
      <div className={styles.row}>
        {isProcessed && !props.hideActionButton && actionState && (
          <OutcomeButton {...props} outcome={actionState} />
        )}
        <div className={styles.file}>
          {open ? (
            <button type="button" className={`${styles.summary} ${styles.link}`} onClick={open}>
              {summary}
            </button>
          ) : (
            <div className={styles.summary}>{summary}</div>
          )}
          {failure ? (
            <div className={`${styles.description} ${styles.failure}`}>{failure}</div>
          ) : (
            <Description diff={diff} />
          )}
        </div>
        {canPreview && (
          <Tooltip
            direction="left"
            content={isExpanded ? t("chat:fileEdit.closePreview") : t("chat:fileEdit.previewInMessage")}
            wrapperStyles={{ alignSelf: "stretch" }}
          >
            <button
              type="button"
              className={styles.toggle}
              aria-expanded={isExpanded}
              aria-label={t("chat:fileEdit.togglePreviewFor", { filepath: path })}
              onClick={toggle}
            >
              <ChevronDownIcon className={isExpanded ? styles.open : undefined} />
            </button>
          </Tooltip>
        )}
      </div>
      {canPreview && isExpanded && status === "done" && (
        <HistoricalDiffView
          diff={diff}
          isHistorical={isHistorical}
          isPermissionFinalized={props.isPermissionFinalized}
        />
      )}
    </div>
  );
}, isAlike);

/**
 * Shows what became of the edit, and where possible lets the user change it: an edit without user
 * changes can be accepted, one with them can be undone.
 */
function OutcomeButton(props: FileDiffRowProps & { outcome: FileEditOutcome }) {
  const { diff, outcome, isOperationPending } = props;
  const { t } = useTranslation();
  const tooltip = FILE_EDIT_OUTCOME_TOOLTIPS[outcome](diff);
  const OutcomeIcon = fileEditOutcomeIcon[outcome];
  // Any other outcome finds no action here. The button then only shows its icon and tooltip, and
  // counts as disabled.
  const act = { no_user_changes: props.onAccept, has_user_changes: props.onUndo }[outcome as string];
  // `aria-disabled` leaves the button focusable, unlike `disabled`, so the click handler has to be
  // dropped separately while an operation is pending. A tooltip that isn't plain text can't serve
  // as a label, hence the general one.
  return (
    <Tooltip content={tooltip} direction="bottom" alignment="start" styles={{ maxWidth: 400 }}>
      <button
        type="button"
        className={`${styles.outcome} ${styles[outcome]}`}
        data-testid="file-diff-row-action-button"
        aria-label={typeof tooltip === "string" ? tooltip : t("chat:fileEdit.mergeFailWarning")}
        aria-disabled={!act || isOperationPending}
        data-pending={isOperationPending || undefined}
        onClick={isOperationPending ? undefined : act}
      >
        <OutcomeIcon size={14} />
      </button>
    </Tooltip>
  );
}

/**
 * Shows the texts below the path: what the edit does, how the merge explains its changes, and a
 * note if the place was guessed.
 */
function Description({ diff }: { diff: FileDiff }) {
  const { status, fileEditDescription, diffMergeResults, isGuess } = diff;
  const { t } = useTranslation();
  if (status === "early-exit") return <div className={styles.description}>{t("chat:fileEdit.cutOff")}</div>;
  // While the edit is still being written or merged, nothing is shown here.
  if (!["done", "error", "save-conflict"].includes(status)) return null;
  const explanation = toDisplayText(diffMergeResults?.changeExplanation);
  const description = toDisplayText(fileEditDescription);
  // Avoids an empty block under the path. A guessed place is enough to draw it, even without any
  // text.
  if (!description && !explanation && !isGuess) return null;
  // The placeholder is a marker that the description is still being made, so a spinner takes its
  // place; the explanation and the note can already appear below it.
  return (
    <div className={styles.description}>
      {description === EDIT_DESCRIPTION_PLACEHOLDER ? (
        <>
          <Spinner size={10} /> {t("chat:fileEdit.describing")}
        </>
      ) : (
        description
      )}
      {explanation && <div>{explanation}</div>}
      {isGuess && <div className={styles.failure}>{t("chat:fileEdit.guessedPlace")}</div>}
    </div>
  );
}
