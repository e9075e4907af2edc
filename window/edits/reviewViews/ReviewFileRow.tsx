/*
 * Renders one file of the review's side panel: a button that shows the file, and actions that fit
 * its state. An open file has its line counts and can be reverted or accepted, while a completed
 * one has a check mark and can only be undone. The row keeps no state, so a finished action shows
 * up through a new `entry` from the parent.
 */
import type { MouseEvent } from "react";
import type { ReviewSnapshotEntry } from "../../../contract";
import { useTranslation } from "../../i18n";
import { CheckIcon, designTokens, type Icon, IconButton, Tooltip, UndoIcon } from "../../kit";
import { revertFile, undoFile } from "../review/decide";
import styles from "./ReviewChangesSidePanel.module.css";
import { acceptAndGoOn, showFile } from "./showFile";

interface ReviewFileRowProps {
  chatId: string;
  entry: ReviewSnapshotEntry;
  name: string;
  /** shown whole while the pointer rests on the name */
  fullName: string;
  /**
   * Ends up as `aria-current` on the file button, by which the panel finds the row to scroll to
   * and focus.
   */
  isSelected: boolean;
  /** called after a click on accept, revert or undo */
  onActed(): void;
}

export function ReviewFileRow(props: ReviewFileRowProps) {
  const { chatId, entry, name, fullName, isSelected, onActed } = props;
  const { filePath, completed: isComplete, added, removed } = entry;
  const { t } = useTranslation();

  // Builds an icon button for any of the row's actions, each of which receives the chat's id and
  // the file's path.
  const action = (icon: Icon, label: string, act: (chatId: string, path: string) => unknown) => (
    <IconButton
      icon={icon}
      iconSize={13}
      label={label}
      tooltip={{ direction: "right" }}
      onClick={(event: MouseEvent) => {
        // Keeps the click from also reaching handlers on elements around the button.
        event.stopPropagation();
        void act(chatId, filePath);
        // Runs as soon as the action has started, not when it has finished, since `act` isn't
        // awaited.
        onActed();
      }}
    />
  );

  return (
    <div
      className={styles.row}
      data-selected={isSelected || undefined}
      data-complete={isComplete || undefined}
    >
      <Tooltip
        content={fullName}
        direction="bottom"
        alignment="start"
        delay={designTokens.transitions.ttpDelay.lg}
        wrapperStyles={{ flex: 1, minWidth: 0, height: "100%" }}
      >
        <button
          type="button"
          className={styles.file}
          aria-current={isSelected}
          aria-label={
            isComplete
              ? t("chat:reviewChangesSidePanel.fileAccepted", { name })
              : t("chat:reviewChangesSidePanel.fileCounts", { name, added, removed })
          }
          onClick={() => showFile(chatId, filePath)}
        >
          {isComplete && <CheckIcon size={13} className={styles.check} />}
          <span className={styles.name}>
            <bdi dir="ltr">{name}</bdi>
          </span>
          {!isComplete && (
            <span className={styles.counts}>
              <span className={styles.added}>+{added}</span>
              <span className={styles.removed}>-{removed}</span>
            </span>
          )}
        </button>
      </Tooltip>
      <div data-single-click className={styles.actions}>
        {isComplete ? (
          action(UndoIcon, t("chat:review.undoAccept"), async () => {
            // The file is shown only after the undo has finished, when its changes are open again.
            // If the undo fails, the file isn't shown.
            await undoFile(chatId, filePath);
            showFile(chatId, filePath);
          })
        ) : (
          <>
            {action(UndoIcon, t("chat:review.revertFile"), revertFile)}
            {action(CheckIcon, t("chat:review.acceptFile"), acceptAndGoOn)}
          </>
        )}
      </div>
    </div>
  );
}
