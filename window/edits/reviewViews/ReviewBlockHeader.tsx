/*
 * Draws the top row of a file in the review: status, path, line figures and the actions on the
 * whole file. It holds no state of its own; the block around it passes in the decisions and
 * carries out the actions. A click anywhere on the row folds or unfolds the file, so the buttons
 * inside keep their clicks from reaching it. The actions depend on whether the file is decided:
 * undo if it is, revert and accept if not.
 */
import type { MouseEvent } from "react";
import type { AcceptedMap, ReviewSnapshotEntry } from "../../../contract";
import { useChatStore } from "../../chat";
import { useTranslation } from "../../i18n";
import {
  CheckIcon,
  ChevronDownIcon,
  ExternalLinkIcon,
  FileIcon,
  IconButton,
  PencilIcon,
  Tooltip,
  UndoIcon,
} from "../../kit";
import { fullTitleOf, statusOf, titleOf } from "./describeEntry";
import { DiffAccept, DiffNeutral, DiffRevert, ReviewFileActionsHoverWrap } from "./ReviewActionButtons";
import styles from "./ReviewBlockHeader.module.css";
import { ReviewFileFigures } from "./ReviewFileFigures";

interface ReviewBlockHeaderProps {
  entry: ReviewSnapshotEntry;
  /**
   * Used here just for the wording of the buttons. It may include decisions that the host is still
   * writing.
   */
  decisions: AcceptedMap;
  isCollapsed: boolean;
  /**
   * Passed separately, since `decisions` alone doesn't tell how many changes the file has.
   */
  isDecided: boolean;
  onToggleCollapse(): void;
  onOpenFile(): void;
  onRevertFile(): void;
  onUndoFile(): void;
  onAcceptFile(): void;
}

/**
 * Without this, a click on a button would also reach the row's handler: accepting a file would
 * fold it too, and a click on the path would call the toggle twice.
 */
const withoutBubbling = (act: () => void) => (event: MouseEvent) => {
  event.stopPropagation();
  act();
};

export function ReviewBlockHeader(props: ReviewBlockHeaderProps) {
  const { entry, isCollapsed, isDecided } = props;
  const { t } = useTranslation();
  const projectPath = useChatStore(({ currentPath }) => currentPath);
  // A file that was there before the changes gets the pencil, a new one the file icon.
  const StatusIcon = entry.baselineExisted ? PencilIcon : FileIcon;
  // The data attributes are `undefined` instead of `false` when they don't apply, because React
  // would write "false" and a selector for the bare attribute would still match. `aria-expanded`
  // on the path matters beyond accessibility: `ReviewBlock` looks for a button with it to place
  // the focus when a decision has removed the focused one.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the path is a button that does the same
    // biome-ignore lint/a11y/useKeyWithClickEvents: as above
    <div className={styles.header} data-decided={isDecided || undefined} onClick={props.onToggleCollapse}>
      <Tooltip
        content={`${t(statusOf(entry))} · ${t("fileBrowser:review.fileStatus.saved")}`}
        direction="bottom"
        alignment="start"
      >
        <span className={styles.icon}>
          <StatusIcon size={14} className={styles.status} />
          <ChevronDownIcon size={14} className={styles.chevron} data-collapsed={isCollapsed || undefined} />
        </span>
      </Tooltip>
      <button
        type="button"
        className={styles.path}
        title={fullTitleOf(entry, projectPath)}
        aria-expanded={!isCollapsed}
        onClick={withoutBubbling(props.onToggleCollapse)}
      >
        {titleOf(entry, projectPath)}
      </button>
      {entry.currentContent === null && (
        <span className={styles.gone}>{t("fileBrowser:review.fileStatus.deleted")}</span>
      )}
      <ReviewFileFigures added={entry.added} removed={entry.removed} isDecided={isDecided} />
      <FileActions {...props} />
    </div>
  );
}

/**
 * Gets the row's props unchanged, so the choice of buttons follows the same `isDecided` as the
 * row's look.
 */
function FileActions(props: ReviewBlockHeaderProps) {
  const { decisions, isDecided, onOpenFile, onRevertFile, onUndoFile, onAcceptFile } = props;
  const { t } = useTranslation();
  // Rejections count as well as acceptances: `{ 3: false }` makes the buttons speak of the
  // remaining changes, `{}` of the file. The callbacks are the same in both cases, so just the
  // labels and tooltips differ.
  const isStarted = Object.keys(decisions).length > 0;
  const openFile = t("fileBrowser:review.actions.openFile");
  // Opening the file is possible in either state. Undo takes the place of revert and accept once
  // the file is decided, so the button that was just clicked disappears with that render.
  return (
    <ReviewFileActionsHoverWrap data-single-click className={styles.actions}>
      <DiffNeutral title={openFile} onClick={withoutBubbling(onOpenFile)}>
        <ExternalLinkIcon size={12} />
        <span className={styles.label}>{openFile}</span>
      </DiffNeutral>
      <span className={styles.divider} />
      {isDecided ? (
        <IconButton
          icon={UndoIcon}
          iconSize={13}
          title={t("fileBrowser:review.actions.undoDecisions")}
          label={t("fileBrowser:review.actions.undoDecisions")}
          onClick={withoutBubbling(onUndoFile)}
        />
      ) : (
        <>
          <DiffRevert
            title={t(
              isStarted
                ? "fileBrowser:review.actions.revertRemainingTooltip"
                : "fileBrowser:review.actions.revertFileTooltip",
            )}
            onClick={withoutBubbling(onRevertFile)}
          >
            <UndoIcon size={12} />
            <span className={styles.label}>
              {t(
                isStarted
                  ? "fileBrowser:review.actions.revertRemaining"
                  : "fileBrowser:review.actions.revertFile",
              )}
            </span>
          </DiffRevert>
          <DiffAccept
            title={t(
              isStarted
                ? "fileBrowser:review.actions.acceptRemainingTooltip"
                : "fileBrowser:review.actions.acceptFileTooltip",
            )}
            onClick={withoutBubbling(onAcceptFile)}
          >
            <CheckIcon size={12} />
            <span className={styles.label}>
              {t(
                isStarted
                  ? "fileBrowser:review.actions.acceptRemaining"
                  : "fileBrowser:review.actions.acceptFile",
              )}
            </span>
          </DiffAccept>
        </>
      )}
    </ReviewFileActionsHoverWrap>
  );
}
