/*
 * Connects a plan's steps to the window's chats and tabs by turning each call into calls on the
 * tab store, the chat store or the orchestration service. It keeps no copy of their state:
 * presets, messages and permission modes are read at the moment of the call. The tab store is
 * fixed at creation, so a plan keeps its own tabs while the window shows another project.
 */
import { PermissionMode } from "../../../contract";
import { resolveMainFromDefaultAndComputed } from "../../catalogue";
import { chatStore, type TabStore } from "../../chat";
import { pendingPermissions } from "../../context";
import { useAuthStore, useGlobalStore } from "../../core";
import { orchestrationService } from "../../engine";
import type { Surroundings } from "../orchestrator/surroundings";
import { sessionOf } from "../store/dagStore";
import { readLadder } from "./ladder";

const stateOf = (chatId: string) => chatStore.getState().getChatStateBySession(chatId);
const modelOf = (chatId: string) => stateOf(chatId)?.mainModelPreset ?? null;

/** A plan's child chats run in the background, in the same tab group as the planning chat. */
export function createChildChats(sessionId: string, tabStore: TabStore): Surroundings {
  const tabOf = (chatId: string) => tabStore.getState().tabs.find(({ id }) => id === chatId);
  return {
    async openChat(title, mainModelPreset) {
      const { handleAddChat, setSpawnedByTabId } = tabStore.getState();
      const chatId = await handleAddChat({
        title,
        background: true,
        sourceChatId: sessionId,
        parentSessionId: sessionId,
        permissionMode: PermissionMode.EverythingYes,
        mainModelPreset,
      });
      // Without an id there is no tab to mark; the caller gets the missing id as the sign of
      // failure.
      if (chatId) setSpawnedByTabId(chatId, sessionId);
      return chatId;
    },
    async reopenChat(chatId) {
      const tab = tabOf(chatId);
      // Ties an existing tab to this plan's chat again if it names another parent or none.
      if (tab && tab.parentSessionId !== sessionId)
        tabStore.getState().updateTab(chatId, { parentSessionId: sessionId });
      const { ensureSessionHydrated, ensureChatPermissionsHydrated, setSessionProject } =
        chatStore.getState();
      // The window doesn't know the project of a chat that has no tab.
      if (!tab) setSessionProject(chatId, sessionOf(sessionId)?.projectPath ?? "");
      // Must finish before this resolves: `adoptChild` then marks the loaded messages as counted,
      // and replies that were missing would have their cost added again.
      await ensureSessionHydrated(chatId);
      await ensureChatPermissionsHydrated(chatId);
    },
    send: (chatId, userText, agentRole, currentPath) =>
      orchestrationService.handleUserMessage({
        sessionId: chatId,
        userText,
        currentPath,
        agentRole,
        workflowMode: "agentic",
        skipChatStateRestore: true,
        disableDAGOrchestration: true,
        // The chat's own permission mode, which the user may have lowered.
        permissionMode: stateOf(chatId)?.permissionMode,
      }),
    isGenerating: (chatId) => stateOf(chatId)?.isGenerating === true,
    isAsking: pendingPermissions.hasPending,
    onTurnEnd: (listener) =>
      chatStore.getState().subscribeToGeneratingChanges((chatId, _was, isGenerating) => {
        // The start of a turn is reported here too and must not count as an end.
        if (!isGenerating) listener(chatId);
      }),
    // A chat without loaded messages gives an empty list, which `hasConversation` takes as no
    // conversation.
    messagesOf: (chatId) => chatStore.getState()._messagesBySession.get(chatId) ?? [],
    modelOf,
    setModel: (chatId, model) => chatStore.getState().setSessionModelPresets(chatId, model),
    async planModel() {
      // The planning chat's state may not be loaded yet. Without this step the default model would
      // be used in place of the chat's own.
      if (!modelOf(sessionId)) await chatStore.getState()._restoreChatState(sessionId);
      const { defaultMainModelPreset, providers, apiKeyValidationStatus } = useGlobalStore.getState();
      const { unlimitedTier } = useAuthStore.getState();
      return (
        modelOf(sessionId) ??
        resolveMainFromDefaultAndComputed(
          defaultMainModelPreset,
          providers,
          apiKeyValidationStatus,
          unlimitedTier,
        )
      );
    },
    ladder: readLadder,
  };
}
