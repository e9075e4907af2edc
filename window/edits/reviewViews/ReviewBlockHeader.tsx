import type { MouseEvent } from "react";
import { useChatStore } from "../../chat";
import { toSlashRelativePath } from "../../files";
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
import type { AcceptedMap } from "../diffParts/diffParts";
import type { ReviewFileBlock } from "../editView/types";
import { DiffAccept, DiffNeutral, DiffRevert, ReviewFileActionsHoverWrap } from "./ReviewActionButtons";
import styles from "./ReviewBlockHeader.module.css";
import { ReviewFileFigures } from "./ReviewFileFigures";

interface ReviewBlockHeaderProps {
  block: ReviewFileBlock;
  decisions: AcceptedMap;
  isCollapsed: boolean;
  allDecisionsSet: boolean;
  onToggleCollapse(): void;
  onOpenFile?(filename: string): void;
  onRevertFile?(): void;
  onUndoFile?(): void;
  onAcceptAll?(): void;
}

const withoutBubbling = (act: (() => void) | undefined) => (event: MouseEvent) => {
  event.stopPropagation();
  act?.();
};

/** Names a reviewed file, and decides on it as a whole. */
export function ReviewBlockHeader(props: ReviewBlockHeaderProps) {
  const { block, decisions, isCollapsed, allDecisionsSet } = props;
  const { t } = useTranslation();
  const projectPath = useChatStore(({ currentPath }) => currentPath);
  const path = toSlashRelativePath(projectPath, block.filename);
  const StatusIcon = block.isNewFile ? FileIcon : PencilIcon;
  const status = t(
    block.isNewFile ? "fileBrowser:review.fileStatus.newFile" : "fileBrowser:review.fileStatus.editedFile",
  );
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the path is a button that does the same
    // biome-ignore lint/a11y/useKeyWithClickEvents: as above
    <div
      className={styles.header}
      data-decided={allDecisionsSet || undefined}
      onClick={props.onToggleCollapse}
    >
      <Tooltip
        content={`${status} · ${t("fileBrowser:review.fileStatus.saved")}`}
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
        title={path}
        aria-expanded={!isCollapsed}
        onClick={withoutBubbling(props.onToggleCollapse)}
      >
        {path}
      </button>
      {block.isGone && <span className={styles.gone}>{t("fileBrowser:review.fileStatus.deleted")}</span>}
      <ReviewFileFigures
        filePath={block.filename}
        oldContent={block.originalContent ?? ""}
        newContent={block.result ?? ""}
        acceptedMapping={decisions}
        isDecided={allDecisionsSet}
      />
      <FileActions {...props} />
    </div>
  );
}

function FileActions(props: ReviewBlockHeaderProps) {
  const { block, decisions, allDecisionsSet, onOpenFile, onRevertFile, onUndoFile, onAcceptAll } = props;
  const { t } = useTranslation();
  const isStarted = Object.keys(decisions).length > 0;
  const openFile = t("fileBrowser:review.actions.openFile");
  return (
    <ReviewFileActionsHoverWrap className={styles.actions}>
      <DiffNeutral
        title={openFile}
        disabled={!onOpenFile}
        onClick={withoutBubbling(() => onOpenFile?.(block.filename))}
      >
        <ExternalLinkIcon size={12} />
        <span className={styles.label}>{openFile}</span>
      </DiffNeutral>
      <span className={styles.divider} />
      {allDecisionsSet ? (
        <IconButton
          icon={UndoIcon}
          iconSize={13}
          title={t("fileBrowser:review.actions.undoDecisions")}
          label={t("fileBrowser:review.actions.undoDecisions")}
          disabled={!onUndoFile}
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
            disabled={!onRevertFile}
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
            disabled={!onAcceptAll}
            onClick={withoutBubbling(onAcceptAll)}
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
