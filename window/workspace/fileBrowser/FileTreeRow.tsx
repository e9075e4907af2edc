/*
 * Renders one row of the tree and turns mouse input into actions. Choosing a node and opening a
 * file are left to helpers, while folding, renaming and the menu go through the file browser
 * store, from which the row also reads its own state by path. Two refs tell single clicks from
 * double clicks: one holds the timer of a waiting click, the other the time of the last double
 * click. Each handled click also reports the path, so that the tree can make this row the active
 * one.
 */
import { type CSSProperties, type MouseEvent, memo, useEffect, useRef } from "react";
import type { FileTreeNode } from "../../../contract";
import { promptInputStore } from "../../chat";
import { formatTokenCount } from "../../context";
import { useCurrentProjectPath } from "../../core";
import { pathSep, toRelativePath, useFileBrowserStore, useTokenCountStore } from "../../files";
import { formatNumber } from "../../i18n";
import { ChevronRightIcon, designTokens, FileTypeIcon, FolderIcon, Tooltip } from "../../kit";
import { clickTreeNode } from "./clickTreeNode";
import styles from "./FileTree.module.css";
import { InlineRename } from "./InlineRename";
import { openTreeFile } from "./openTreeFile";

interface FileTreeRowProps {
  id: string;
  node: FileTreeNode;
  /** 0 for the project's root folder */
  depth: number;
  isManual: boolean;
  isActive: boolean;
  onActivate: (path: string) => void;
}

/** The longest time between the clicks of a double click on a file. */
const DOUBLE_CLICK_MS = 250;
/** A click this soon after a double click still belongs to it. */
const AFTER_DOUBLE_CLICK_MS = 300;

/**
 * Large trees render often. With `memo` and selectors that return values for this path alone, a
 * change in another row leaves this one as it is.
 */
export const FileTreeRow = memo(function FileTreeRow(props: FileTreeRowProps) {
  const { id, node, depth, isManual, isActive, onActivate } = props;
  const { path, name, is_directory, isIgnored } = node;
  const projectPath = useCurrentProjectPath() ?? "";
  const isOpen = useFileBrowserStore((files) => is_directory && files.expandedFolders.has(path));
  const isRenaming = useFileBrowserStore((files) => files.editingNode?.path === path);
  const hasMenu = useFileBrowserStore((files) => files.contextMenu?.node.path === path);
  const selection = useFileBrowserStore((files) =>
    depth === 0 ? files.rootSelectionState : files.selectionStates.get(path),
  );
  // Holds an event's `timeStamp`, not the time of day, so that it can be compared with that of a
  // later click.
  const doubleClickedAt = useRef(0);
  const click = useRef<ReturnType<typeof setTimeout>>(undefined);

  // Cancels a waiting click: opening the file would take the focus from the name field.
  useEffect(() => {
    if (isRenaming) clearTimeout(click.current);
  }, [isRenaming]);

  // Runs at once for folders and in manual mode, and otherwise after the wait in `handleClick`.
  // The result of `clickTreeNode` decides whether the message field gets the focus.
  const choose = () => {
    // The user goes on writing the message.
    if (clickTreeNode(node, depth, isManual)) promptInputStore.getState().requestFocus();
  };
  const handleClick = (event: MouseEvent) => {
    // The tree's own click handler clears the selection outside manual mode, so the click mustn't
    // get there.
    event.stopPropagation();
    onActivate(path);
    if (isManual || is_directory) {
      // After a double click at 1000 ms, a click at 1200 ms is dropped, since only 200 ms have
      // passed, while one at 1301 ms counts again.
      if (event.timeStamp - doubleClickedAt.current > AFTER_DOUBLE_CLICK_MS) choose();
      return;
    }
    // A single click may attach the file to the chat. It waits, since a double click shouldn't.
    clearTimeout(click.current);
    // `detail` counts the clicks in a row. If the second comes after 100 ms, the timer is still
    // waiting and was cleared just above; with a `detail` of 2 no new one starts, so the file is
    // only opened.
    if (event.detail === 1) click.current = setTimeout(choose, DOUBLE_CLICK_MS);
  };
  const toggle = (event: MouseEvent) => {
    // On a file's icon the click goes on to the row and is handled there like any other.
    if (!is_directory) return;
    // Otherwise the row would also choose the folder that the user only wants to fold or unfold.
    event.stopPropagation();
    onActivate(path);
    useFileBrowserStore.getState().toggleFolder(path);
  };

  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the tree handles the keys
    // biome-ignore lint/a11y/useFocusableInteractive: the tree has the focus for all of its rows
    <div
      id={id}
      role="treeitem"
      aria-level={depth + 1}
      aria-expanded={is_directory ? isOpen : undefined}
      aria-selected={selection === "selected"}
      className={styles.row}
      data-active={isActive || undefined}
      data-menu={hasMenu || undefined}
      data-ignored={isIgnored || undefined}
      data-tinted={(!isManual && !is_directory && selection === "selected") || undefined}
      style={{ "--depth": depth } as CSSProperties}
      onClick={handleClick}
      onDoubleClick={(event) => {
        event.preventDefault();
        event.stopPropagation();
        doubleClickedAt.current = event.timeStamp;
        if (!is_directory) void openTreeFile(path);
      }}
      onContextMenu={(event) => {
        event.preventDefault();
        // The browser panel around the tree has a handler too, which would replace this menu with
        // the one of the project's root.
        event.stopPropagation();
        onActivate(path);
        const position = { x: event.clientX, y: event.clientY };
        useFileBrowserStore.getState().setContextMenu({ node, position });
      }}
    >
      {isManual && <SelectionMark node={node} selection={selection} />}
      <span className={styles.name}>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: the arrow keys do the same */}
        {/* biome-ignore lint/a11y/useKeyWithClickEvents: the arrow keys do the same */}
        <span className={styles.toggle} onClick={toggle}>
          {is_directory ? <ChevronRightIcon size={12} className={styles.chevron} /> : <span />}
          {is_directory ? <FolderIcon size={14} /> : <FileTypeIcon name={name} />}
        </span>
        {isRenaming ? (
          <InlineRename node={node} />
        ) : (
          <Tooltip
            content={depth === 0 ? path : toRelativePath(path, projectPath, pathSep)}
            direction="bottom"
            alignment="start"
            delay={designTokens.transitions.ttpDelay.lg}
            styles={{ maxWidth: 500 }}
            wrapperStyles={{ minWidth: 0 }}
          >
            <span className={styles.text}>{name}</span>
          </Tooltip>
        )}
      </span>
    </div>
  );
});

function SelectionMark({ node, selection }: { node: FileTreeNode; selection?: string }) {
  // A count of 0 in the store falls through to the one that came with the node, and then to 0.
  const count = useTokenCountStore((tokens) => tokens.getTokenCount(node.path)) || node.token_count || 0;
  // Only rows without a count show the dots. A known count stays visible while the counts are
  // refreshed.
  const isCounting = useTokenCountStore((tokens) => tokens.isRefreshing) && count === 0;
  const label = node.isIgnored ? "-" : isCounting ? "..." : formatTokenCount(count);
  return (
    <span className={styles.marks}>
      <span className={styles.dot} data-state={selection} />
      <Tooltip
        content={formatNumber(count)}
        direction="bottom"
        alignment="end"
        delay={designTokens.transitions.ttpDelay.lg}
        wrapperStyles={{ flex: 1, textAlign: "end" }}
      >
        <span className={styles.count}>{label}</span>
      </Tooltip>
    </span>
  );
}
