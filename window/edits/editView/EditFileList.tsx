/*
 * Lists the files of an edit and decides which of them is expanded, which gets the keys and which
 * tab each shows. Blocks report clicks, focus and collapsing through callbacks; the state here
 * then changes and flows back to them as props. Collapsing a file opens the one after it. File
 * names serve as React keys and as the identity in all this state, so they must be unique within
 * the list.
 */
import { useRef, useState } from "react";
import type { AcceptedMap } from "../../../contract/diffParts";
import { useTranslation } from "../../i18n";
import { Button, Tooltip, UndoIcon } from "../../kit";
import { buildMergeRetryPrompt, type MergeRetryRecord } from "./buildMergeRetryPrompt";
import { EmptyFileList } from "./EmptyFileList";
import styles from "./FileList.module.css";
import { StreamBlockComponent } from "./StreamBlockComponent";
import type { ReviewFileBlock, SaveManager } from "./types";
import { useBlockTabs } from "./useBlockTabs";
import { useEditViewKeys } from "./useEditViewKeys";
import { useFollowedEnd } from "./useListScroll";
import { useUndo } from "./useUndo";

export interface EditFileListProps {
  blocks: readonly ReviewFileBlock[];
  /** whether the chat's agent is running */
  isGenerating: boolean;
  canUndo: boolean;
  /** whether the view is visible and handles keys */
  isActive: boolean;
  fileSaveManager: SaveManager;
  /**
   * The decisions for each file. A new object replaces those that the view holds, so pass one only when they have
   * changed.
   */
  saveFileStates: Readonly<Record<string, AcceptedMap>>;
  /**
   * Called by the back button and the Escape key, and after a retry prompt has been handed over.
   */
  switchToChatView(): void;
  /** the file that the view was opened for */
  initialBlockOpened?: string | null;
  handleRetryPrompt(record: MergeRetryRecord): void;
}

/** px that stay free above a file after scrolling to it */
const ROOM_ABOVE = 5;
/**
 * Milliseconds between the collapsing of a file and the opening of the next one.
 */
const NEXT_FILE_MS = 100;

export function EditFileList(props: EditFileListProps) {
  const { isGenerating, canUndo, fileSaveManager, switchToChatView } = props;
  // Blocks without a file name are left out before anything else looks at the list, so they count
  // neither for the order of files nor for the retry prompt.
  const blocks = props.blocks.filter(({ filename }) => filename);
  const files = blocks.map(({ filename }) => filename);
  const { states, tabOf, chooseTab } = useBlockTabs(blocks);
  // The initial file is read on the first render only. While this is null, the first file in the
  // list gets the keys.
  const [keyBlock, setKeyBlock] = useState(props.initialBlockOpened ?? null);
  const [openedNext, setOpenedNext] = useState<string | null>(null);
  const { isUndoing, undo } = useUndo(() => fileSaveManager.undoLastAction());
  const list = useRef<HTMLDivElement>(null);
  // One file that is still streaming or merging is enough for the whole list to count as growing.
  const isGrowing = blocks.some(({ state }) => state === "streaming" || state === "merging");
  const { onScroll } = useFollowedEnd(list, isGrowing, states);
  useEditViewKeys({
    isActive: props.isActive,
    isUndoing,
    onEscape: switchToChatView,
  });

  // Opens the file below the one that was collapsed; after the last file, nothing is opened. The
  // value is cleared first and set again after a pause, so that a file which was already opened
  // this way can be opened once more.
  const openNext = (filename: string) => {
    const next = files[files.indexOf(filename) + 1];
    setOpenedNext(null);
    if (next) setTimeout(() => setOpenedNext(next), NEXT_FILE_MS);
  };

  return (
    <div className={styles.view}>
      <div className={styles.header}>
        <BackButton onClick={switchToChatView} />
        {!isGenerating && <UndoButton isEnabled={canUndo && !isUndoing} onUndo={() => void undo()} />}
      </div>
      {blocks.length ? (
        <div ref={list} className={styles.list} onScroll={onScroll}>
          {blocks.map((block) => (
            <StreamBlockComponent
              key={block.filename}
              block={block}
              activeTab={tabOf(block.filename)}
              setActiveTab={(filename, tab) => {
                chooseTab(filename, tab);
                // Only the diff tab moves the keys to this file. The other tabs leave them where
                // they were.
                if (tab === "diff") setKeyBlock(filename);
              }}
              handleRetryPrompt={() => {
                // The prompt is built from all the named files, not just the one whose button was
                // pressed. It is handed over before the view changes to the chat.
                props.handleRetryPrompt(buildMergeRetryPrompt(blocks));
                switchToChatView();
              }}
              onCollapse={() => openNext(block.filename)}
              focusHandler={({ filename }) => setKeyBlock(filename)}
              isSelectedForKeypress={block.filename === (keyBlock ?? files[0])}
              isActive={props.isActive}
              fileSaveManager={fileSaveManager}
              saveFileStates={props.saveFileStates}
              forceExpand={block.filename === (openedNext ?? props.initialBlockOpened)}
              applyForceExpandScroll={(element, { filename }) => {
                // A file that was opened for the user also gets the keys, so they act on the file
                // that the list scrolls to.
                setKeyBlock(filename);
                list.current?.scrollTo({ top: element.offsetTop - ROOM_ABOVE, behavior: "smooth" });
              }}
            />
          ))}
        </div>
      ) : (
        <EmptyFileList />
      )}
    </div>
  );
}

function BackButton({ onClick }: { onClick(): void }) {
  const { t } = useTranslation();
  return (
    <Button onClick={onClick}>
      {t("chat:fileEdit.backToChat")} <kbd className={styles.key}>{t("common:shortcuts.esc")}</kbd>
    </Button>
  );
}

function UndoButton({ isEnabled, onUndo }: { isEnabled: boolean; onUndo(): void }) {
  const { t } = useTranslation();
  return (
    <Tooltip content={t("common:tooltips.undoLastChange")} direction="left">
      <Button disabled={!isEnabled} onClick={onUndo}>
        <UndoIcon size={14} />
        {t("common:buttons.undo")}
      </Button>
    </Tooltip>
  );
}
