/*
 * Creates a chat in storage, gives it a tab in a pane and perhaps a group, and decides whether
 * that tab takes the focus. The tab is inserted before the settings are applied and the first
 * prompt is sent, so it doesn't wait for them. handleAddChat wraps the whole course: an error that
 * gets through takes back a prompt already put in the input, reloads the tabs and gives undefined.
 */
import { LogCategory, logger, useGlobalStore } from "../../core";
import { isInMessage, isTyping, whenRested } from "../../keyboard";
import { attemptStep } from "../attempt";
import { promptInputStore } from "../input/promptInputStore";
import { getChatStorage } from "../persistence/chatStorage";
import { chatStore } from "../store/chatStore";
import { updateChatPermissionMode } from "../store/updateChatPermissionMode";
import { DEFAULT_CHAT_TITLE } from "../titles/chatTitles";
import type { TabAccess } from "./access";
import { excludedFromRestoreChatIds } from "./layoutRecord";
import { syncOpenChats } from "./loadTabs";
import { chooseGroupOfNewChat } from "./newChatGroup";
import { recordChatProject } from "./recordChatProject";
import { sendFirstPrompt } from "./sendFirstPrompt";
import { paneOf } from "./tabKinds";
import type { AddChatOptions, Tab, TabActions } from "./types";

export type NewChatActions = Pick<TabActions, "handleAddChat">;

export function createNewChatActions(tabs: TabAccess): NewChatActions {
  /**
   * Whether the new chat is shown at once. A chat that a tab started is only shown at once while the user is in
   * that tab or its group, and not in the middle of a message.
   */
  function takesFocus(options: AddChatOptions, paneId: string): boolean {
    // The order matters: background wins over everything else, and a chat without a source tab
    // takes the focus even in the middle of a message.
    if (options.background) return false;
    if (!options.sourceChatId) return true;
    if (isInMessage()) return false;
    const { activeTabId } = tabs.get();
    if (activeTabId === options.sourceChatId) return true;
    const groupId = tabs.findTab(activeTabId)?.groupId;
    // Without the undefined check, two tabs that have no group would count as sharing one, since
    // undefined equals undefined.
    return (
      paneId === tabs.panes.activePaneId() &&
      groupId !== undefined &&
      groupId === tabs.findTab(options.sourceChatId)?.groupId
    );
  }

  // Appends the tab to the list. For a focused tab, the same write activates it and expands its
  // group, so it never becomes active inside a collapsed group.
  function insert(tab: Tab, isFocused: boolean): void {
    const { tabs: list, tabGroups } = tabs.get();
    const group = tabGroups.find(({ id }) => id === tab.groupId);
    if (isFocused && group?.isCollapsed)
      logger.info(
        LogCategory.CHAT,
        `TabStore: Expanded collapsed group ${group.id} for focused new tab ${tab.id}`,
      );
    tabs.write({
      tabs: [...list, tab],
      ...(isFocused && {
        activeTabId: tab.id,
        tabGroups: tabGroups.map((other) =>
          other === group && other.isCollapsed ? { ...other, isCollapsed: false } : other,
        ),
      }),
    });
    // Left out for a focused tab, whose group has to stay open to show it.
    if (!isFocused && tab.groupId) tabs.get()._maybeAutoCollapseGroup(tab.groupId);
  }

  /** Sets a new chat's model and permission mode. If one of them fails, the tab stays and the other is still set. */
  async function applySettings(chatId: string, projectPath: string, options: AddChatOptions): Promise<void> {
    const { mainModelPreset, permissionMode } = options;
    if (mainModelPreset)
      await attemptStep(
        () => chatStore.getState().setSessionModelPresets(chatId, mainModelPreset),
        `TabStore: Failed to set model presets for ${chatId}:`,
        LogCategory.CHAT,
      );
    // Both null and undefined mean that no mode was asked for. The chat then takes the mode the
    // user chose last, directly in its chat state.
    if (permissionMode == null) {
      const { lastChosenPermissionMode } = useGlobalStore.getState();
      chatStore.getState().updateChatState({ permissionMode: lastChosenPermissionMode }, chatId);
    } else
      await attemptStep(
        () => updateChatPermissionMode({ chatId, projectPath, mode: permissionMode }),
        `TabStore: Failed to set permission mode for ${chatId}:`,
        LogCategory.CHAT,
      );
  }

  async function addChat(projectPath: string, options: AddChatOptions, onFilled: (id: string) => void) {
    const { prompt, autoSend = true, sourceChatId } = options;
    const title = options.title || DEFAULT_CHAT_TITLE;
    const source = tabs.findTab(sourceChatId);
    // An explicit pane comes first, then the source tab's pane, then the active one. This is
    // settled before the wait for storage, so switching panes meanwhile doesn't redirect the tab.
    const wantedPane = options.paneId || (source && paneOf(source)) || tabs.panes.activePaneId();
    logger.info(LogCategory.CHAT, `TabStore: Attempting to create new ephemeral chat (title=${title})`);
    const chatId = await getChatStorage(projectPath).createChat(title, options.chatId);
    // No id means no tab and no error, so the caller gets undefined without the tabs being
    // reloaded.
    if (!chatId) return undefined;
    recordChatProject(chatId, projectPath);
    if (prompt && !autoSend) {
      // A prompt that isn't sent automatically waits in the chat's input. onFilled reports it
      // right afterwards, so that a later error can discard it again.
      promptInputStore.getState().giveBack(chatId, [{ id: options.sentAs, text: prompt }], projectPath);
      onFilled(chatId);
    }
    if (options.excludeFromRestore) excludedFromRestoreChatIds.add(chatId);

    // The user may have closed the pane meanwhile.
    const paneId = tabs.panes.hasLeaf(wantedPane) ? wantedPane : tabs.panes.activeLeafId();
    // This can create a group around the source tab, so it has to come before insert, which reads
    // the groups afresh.
    const groupId = chooseGroupOfNewChat(tabs, options);
    if (groupId)
      logger.info(
        LogCategory.CHAT,
        `TabStore: New chat inheriting group ${groupId} from ${sourceChatId ? "source tab" : "active tab"}`,
      );
    // A store whose project isn't the one shown must not change the path that the chat store works
    // with.
    if (tabs.isMounted()) void attemptStep(() => chatStore.getState().setCurrentPath(projectPath));
    const now = Date.now();
    const { parentSessionId } = options;
    const tab: Tab = {
      id: chatId,
      title,
      type: "chat",
      createdAt: now,
      updatedAt: now,
      isActive: true,
      chatId,
      ...(groupId && { groupId }),
      paneId,
      ...(parentSessionId && { parentSessionId }),
    };
    // Must be asked before insert, because a focused insert makes the new chat active and the
    // source tab would no longer match.
    const isFocused = takesFocus(options, paneId);
    // While the user is typing, the chat starts in the background and is shown afterwards.
    const comesLater = isFocused && options.sourceChatId != null && isTyping();
    insert(tab, isFocused && !comesLater);
    if (comesLater)
      void whenRested().then(() => {
        // By now the tab may be closed or moved, and the user may be elsewhere. The pane is
        // therefore read again and the focus rule asked once more. If the user has gone to an
        // unrelated tab, the chat stays in the background.
        const { paneId: pane } = tabs.findTab(chatId) ?? {};
        if (pane && takesFocus(options, pane)) tabs.get().handleSelectTab(chatId);
      });
    logger.info(
      LogCategory.CHAT,
      `TabStore: Created chat ${chatId}${options.background ? " (background)" : ""}`,
    );

    syncOpenChats(tabs, projectPath);
    await attemptStep(
      () => options.onTabCreated?.(chatId),
      `TabStore: onTabCreated callback threw for ${chatId}:`,
      LogCategory.CHAT,
    );
    // Awaited before the first prompt, so that the model and permission mode have been applied, or
    // have failed, by the time it's sent.
    await applySettings(chatId, projectPath, options);
    // Waits for a later task, which gives the inserted tab a chance to be rendered. A chat that
    // didn't get the focus is scrolled to as well, unless it was requested as a background chat.
    if (!options.background) setTimeout(() => tabs.get().scrollToTab(chatId));
    if (prompt && autoSend) await sendFirstPrompt(tabs, chatId, projectPath, prompt, options);
    return chatId;
  }

  return {
    handleAddChat: async (options = {}) => {
      const { currentPath } = tabs.get();
      if (!currentPath) return undefined;
      let filledChatId: string | undefined;
      try {
        // The await is needed: returning the bare promise would let a rejection pass by the catch
        // below.
        return await addChat(currentPath, options, (chatId) => {
          filledChatId = chatId;
        });
      } catch (error) {
        logger.error(LogCategory.CHAT, "TabStore: Failed to create new chat {}", String(error));
        if (filledChatId) promptInputStore.getState().discard(filledChatId);
        // The error may have come after the chat was stored but before its tab was inserted, or
        // later, so the tabs are loaded again.
        await tabs.get().loadTabs();
        return undefined;
      }
    },
  };
}
