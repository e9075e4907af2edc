/*
 * Draws the header of a file block: chevron and title on the left, the tabs, and one action on the
 * right. It holds no state of its own about the block and passes clicks to the callbacks in its
 * props. The block's state decides what is offered: a failed file gets a retry button and a
 * streaming one a disabled accept button.
 */
import { type MouseEvent, useRef } from "react";
import { useChatStore } from "../../chat";
import { toSlashRelativePath } from "../../files";
import { useTranslation } from "../../i18n";
import { CheckIcon, ChevronDownIcon, ErrorIcon, RefreshIcon, Tooltip } from "../../kit";
import { LineCounts } from "../rows/LineCounts";
import type { BlockTab } from "./blockTabs";
import styles from "./StreamBlockHeader.module.css";
import type { ReviewFileBlock } from "./types";
import { useDiffSummary } from "./useDiffSummary";
import { useFittedPath } from "./useFittedPath";

export interface StreamBlockHeaderProps {
  block: ReviewFileBlock;
  isCollapsed: boolean;
  activeTab: BlockTab;
  allDecisionsSet: boolean;
  handleBlockCollapse(): void;
  setActiveTab(tab: BlockTab): void;
  handleAcceptChanges(event: MouseEvent): void;
  handleRetryPrompt(): void;
}

/**
 * The block around the header has a click handler that selects the file. Handlers wrapped here
 * keep their click from reaching it, so collapsing or switching tabs doesn't also select.
 * `handleAcceptChanges` isn't wrapped and receives the event itself.
 */
const withoutBubbling = (act: () => void) => (event: MouseEvent) => {
  event.stopPropagation();
  act();
};

export function StreamBlockHeader(props: StreamBlockHeaderProps) {
  const { block, isCollapsed, allDecisionsSet } = props;
  const { t } = useTranslation();
  const isStreaming = block.state === "streaming";
  const isFailed = block.state === "error";
  // Shared by the chevron and the title. They are siblings, so one click toggles only once.
  const toggle = withoutBubbling(props.handleBlockCollapse);

  // The order of the cases for the action matters. Failure comes first, so a failed file offers a
  // retry whatever its decisions are. Streaming is ruled out before `allDecisionsSet` counts, so
  // the note about completion can't show while text is arriving. Everything else gets the accept
  // button, which is disabled in a collapsed block.
  return (
    <div className={styles.header}>
      <div className={styles.title}>
        <button
          type="button"
          className={styles.chevron}
          aria-expanded={!isCollapsed}
          aria-label={block.filename}
          onClick={toggle}
        >
          <ChevronDownIcon className={isCollapsed ? styles.closed : undefined} />
        </button>
        <FileTitle block={block} isFailed={isFailed} onClick={toggle} />
      </div>
      <Tabs {...props} isStreaming={isStreaming} isFailed={isFailed} />
      <div className={styles.actions}>
        {isFailed ? (
          <button
            type="button"
            className={styles.action}
            aria-label={t("common:buttons.retryPrompt")}
            onClick={withoutBubbling(props.handleRetryPrompt)}
          >
            <RefreshIcon size={14} />
            <span className={styles.label}>{t("common:buttons.retryPrompt")}</span>
          </button>
        ) : !isStreaming && allDecisionsSet ? (
          <span className={styles.complete} title={t("fileBrowser:review.allChangesComplete")}>
            <CheckIcon size={14} />
            <span className={styles.label}>{t("fileBrowser:review.allChangesComplete")}</span>
          </span>
        ) : (
          <button
            type="button"
            className={styles.action}
            aria-label={t("fileBrowser:review.actions.remaining")}
            disabled={isStreaming || isCollapsed}
            onClick={props.handleAcceptChanges}
          >
            <CheckIcon size={14} />
            <span className={styles.label}>{t("fileBrowser:review.actions.remaining")}</span>
          </button>
        )}
      </div>
    </div>
  );
}

interface FileTitleProps {
  block: ReviewFileBlock;
  isFailed: boolean;
  onClick(event: MouseEvent): void;
}

function FileTitle({ block, isFailed, onClick }: FileTitleProps) {
  const { t } = useTranslation();
  const projectPath = useChatStore(({ currentPath }) => currentPath);
  const path = toSlashRelativePath(projectPath, block.filename);
  const summary = useDiffSummary(block);
  // Two elements serve to fit the path: `slot` is the place it has to fit into, `full` holds the
  // whole path for measuring. The measuring copy is hidden from screen readers so that the path
  // isn't read twice, and the title on `slot` keeps the whole path available when a shortened one
  // is shown.
  const slot = useRef<HTMLSpanElement>(null);
  const full = useRef<HTMLSpanElement>(null);
  const shownPath = useFittedPath(slot, full, path);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the chevron beside it does the same by keyboard
    // biome-ignore lint/a11y/useKeyWithClickEvents: as above
    <div className={styles.file} data-failed={isFailed || undefined} onClick={onClick}>
      {summary && <LineCounts {...summary} />}
      {isFailed && (
        <Tooltip content={t("fileBrowser:review.tooltips.unableToMergeEdits")} direction="bottom">
          <ErrorIcon size={14} className={styles.failed} />
        </Tooltip>
      )}
      {block.state === "done" && (
        <Tooltip content={t("fileBrowser:review.tooltips.mergeSucceeded")} direction="bottom">
          <CheckIcon size={14} className={styles.merged} />
        </Tooltip>
      )}
      <span ref={slot} className={styles.path} title={path}>
        <span ref={full} className={styles.measure} aria-hidden="true">
          {path}
        </span>
        {shownPath}
      </span>
      {block.isNewFile && <span className={styles.badge}>{t("fileBrowser:review.badge.new")}</span>}
    </div>
  );
}

type TabsProps = Pick<StreamBlockHeaderProps, "activeTab" | "setActiveTab"> & {
  isStreaming: boolean;
  isFailed: boolean;
};

function Tabs({ activeTab, setActiveTab, isStreaming, isFailed }: TabsProps) {
  const { t } = useTranslation();
  // The keys are the values of `BlockTab`, and their order here is the order of the tabs on
  // screen. The cast at `Object.keys` isn't checked, so a new tab must be added here by hand.
  const names = {
    raw: t("fileBrowser:review.tabs.raw"),
    diff: t("fileBrowser:review.tabs.diff"),
    merged: t("fileBrowser:review.tabs.current"),
  };
  return (
    <div className={styles.tabs} role="tablist">
      {(Object.keys(names) as BlockTab[]).map((tab) => (
        <button
          key={tab}
          type="button"
          role="tab"
          className={styles.tab}
          aria-selected={tab === activeTab}
          aria-disabled={isStreaming || (isFailed && tab !== "raw")}
          onClick={withoutBubbling(() => {
            // `aria-disabled` only announces the state and the button still gets clicks, so the
            // handler has to check for itself. In a failed file "diff" and "merged" do nothing
            // while "raw" works. During streaming "raw" passes this check too, but `switchTab` in
            // the block drops it.
            if (tab === "raw" || !(isStreaming || isFailed)) setActiveTab(tab);
          })}
        >
          {names[tab]}
        </button>
      ))}
    </div>
  );
}
