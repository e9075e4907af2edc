import { raise } from "../../bridge";
import { LogCategory, logger, withSlashes } from "../../core";
import { pathBaseName, setPendingReveal } from "../../files";
import { isInMessage, whenRested } from "../../keyboard";
import { needs } from "../needs";
import type { TabAccess } from "./access";
import { planFieldsOf } from "./planFields";
import { paneOf } from "./tabKinds";
import type { OpenFileOptions, Tab, TabActions } from "./types";

export type FileTabActions = Pick<TabActions, "handleFileOpened">;

const isAskedByUser = ({ focus, fromInlineFileLink }: OpenFileOptions) => focus || fromInlineFileLink;

export function createFileTabActions(tabs: TabAccess): FileTabActions {
  /** Creates a tab's id from its path. A number is added if another path, such as a_b for a-b, has the same id. */
  function freeTabId(path: string): string {
    const id = `file-${withSlashes(path).replace(/[^A-Za-z0-9]/g, "-")}`;
    let free = id;
    for (let number = 2; tabs.findTab(free); number++) free = `${id}-${number}`;
    return free;
  }

  /** The tab from which a file is opened. For a link in an open file, it's that file's tab rather than a chat. */
  function findSource(sourceChatId: string | null | undefined, isInlineLink = false): string | undefined {
    const active = tabs.findTab(tabs.get().activeTabId);
    return isInlineLink && active?.type === "file" ? active.id : (sourceChatId ?? undefined);
  }

  async function showOpenTab(tab: Tab, source: string | undefined, options: OpenFileOptions): Promise<void> {
    const { planSeed, lineNumber } = options;
    const filePath = tab.filePath ?? "";
    if (planSeed && tab.kind !== "plan")
      tabs.write({
        tabs: tabs
          .get()
          .tabs.map((other) =>
            other.id === tab.id
              ? { ...tab, ...planFieldsOf(planSeed), ...(source && { sourceChatId: source }) }
              : other,
          ),
      });
    // If an agent opens a file that already has a tab, the user must not be interrupted while working elsewhere.
    if (!isAskedByUser(options) && !takesFocus(source)) return;
    if (tabs.get().activeTabId !== tab.id) needs.clearTabStatus(tab.id);
    tabs.write({ activeTabId: tab.id });
    tabs.get().scrollToTab(tab.id);
    if (lineNumber === undefined) return;
    setPendingReveal(filePath, { line: lineNumber });
    raise("vantre-monaco-reveal-line", { filePath, lineNumber });
  }

  /** Places a tab after the tab from which it was opened, or after that tab's whole group. */
  function place(tab: Tab, source: string | undefined, atEndOfGroup: boolean): Tab[] {
    const { tabs: list, activeTabId } = tabs.get();
    if (atEndOfGroup && source) {
      const groupId = tabs.findTab(source)?.groupId;
      if (!groupId) return [...list, tab];
      return list.toSpliced(list.findLastIndex((other) => other.groupId === groupId) + 1, 0, tab);
    }
    const neighbour = list.findIndex(({ id }) => id === (source ?? activeTabId));
    return neighbour < 0 ? [...list, tab] : list.toSpliced(neighbour + 1, 0, tab);
  }

  /**
   * Whether the file is shown at once. A file that a tab opened is only shown at once while the user is in that
   * tab or its group, and not in the middle of a message.
   */
  function takesFocus(source: string | undefined): boolean {
    if (!source) return true;
    if (isInMessage()) return false;
    const sourceTab = tabs.findTab(source);
    if (sourceTab && paneOf(sourceTab) !== tabs.panes.activePaneId()) return false;
    const active = tabs.findTab(tabs.get().activeTabId);
    const groupId = sourceTab?.groupId;
    return active?.id === source || (groupId !== undefined && active?.groupId === groupId);
  }

  function openNewTab(path: string, source: string | undefined, options: OpenFileOptions): void {
    const { placement = "after-source", planSeed, lineNumber } = options;
    if (lineNumber !== undefined) setPendingReveal(path, { line: lineNumber });
    logger.info(LogCategory.CHAT, `TabStore: Creating new tab for file ${path}`);
    const sourceTab = tabs.findTab(source);
    const activeTab = tabs.findTab(tabs.get().activeTabId);
    const paneId = sourceTab ? paneOf(sourceTab) : tabs.panes.activePaneId();
    const sourceChatId = source ?? (activeTab?.type === "chat" ? activeTab.id : undefined);
    const now = Date.now();
    const tab: Tab = {
      id: freeTabId(path),
      title: pathBaseName(path) || "Untitled",
      type: "file",
      createdAt: now,
      updatedAt: now,
      isActive: true,
      filePath: path,
      paneId,
      ...(sourceTab?.groupId && { groupId: sourceTab.groupId }),
      ...(sourceChatId && { sourceChatId }),
      ...planFieldsOf(planSeed),
    };
    const isFocused = isAskedByUser(options) || takesFocus(source);
    tabs.write({
      tabs: place(tab, source, placement === "end-of-group"),
      ...(isFocused && { activeTabId: tab.id }),
    });
    setTimeout(() => tabs.get().scrollToTab(tab.id));
  }

  return {
    handleFileOpened: async (path, sourceChatId, options = {}) => {
      logger.info(LogCategory.CHAT, `TabStore: Handling file open request for ${path}`);
      try {
        const source = findSource(sourceChatId, options.fromInlineFileLink);
        // While the user is typing, an agent's file isn't opened, since the typed text would go into it.
        if (source && !isAskedByUser(options)) await whenRested();
        const open = tabs
          .get()
          .tabs.find(
            ({ filePath, type }) => type === "file" && withSlashes(filePath ?? "") === withSlashes(path),
          );
        if (open) await showOpenTab(open, source, options);
        else openNewTab(path, source, options);
      } catch (error) {
        logger.error(LogCategory.CHAT, `TabStore: Error handling file open for ${path}: {}`, String(error));
      }
    },
  };
}
