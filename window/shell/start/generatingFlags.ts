import { chatStore } from "../../chat";
import { getErrorMessage, LogCategory, logger } from "../../core";
import { useTaskRegistryStore } from "../../notices";

/**
 * Keeps the window informed which chats are generating. Only the host knows this, because other windows and
 * phones start turns too.
 */
export function followHostTurns(): void {
  const { hostAPI } = window;
  hostAPI.onChatGeneratingChanged((_event, { chatId, isGenerating }) => {
    if (chatId) applyGeneratingFlag(chatId, Boolean(isGenerating));
  });
  hostAPI.onChatTurnOutcomeCommitted((_event, outcome) => {
    const { chatId, messageId } = outcome;
    if (chatId && messageId) chatStore.getState().applyCommittedTurnOutcome(chatId, messageId, outcome);
  });
  void hydrateGeneratingFromMain();
  chatStore.subscribe(
    ({ _activeSessionId }) => _activeSessionId,
    (active) => active && void hydrateGeneratingFromMain(),
  );
}

function applyGeneratingFlag(chatId: string, isGenerating: boolean): void {
  const { getChatStateBySession, updateChatState } = chatStore.getState();
  if (Boolean(getChatStateBySession(chatId)?.isGenerating) !== isGenerating)
    updateChatState({ isGenerating }, chatId);
}

/** The chat of a sub-agent has no turn, so the state of its task decides. */
function isAtWork(chatId: string): boolean | Promise<boolean> {
  const tasks = [...useTaskRegistryStore.getState()._tasksById.values()];
  const agent = tasks.find(({ childSessionId }) => childSessionId === chatId);
  return agent ? agent.status === "running" : window.hostAPI.chatIsGenerating(chatId);
}

/** Asks the host about every chat that this window knows. */
async function hydrateGeneratingFromMain(): Promise<void> {
  const { _activeSessionId, _messagesBySession, _stateBySession } = chatStore.getState();
  const known = new Set([..._messagesBySession.keys(), ..._stateBySession.keys()]);
  if (_activeSessionId) known.add(_activeSessionId);
  await Promise.all(
    [...known].map(async (chatId) => {
      try {
        applyGeneratingFlag(chatId, await isAtWork(chatId));
      } catch (error) {
        logger.warn(
          LogCategory.RENDERER,
          `hydrateGeneratingFromMain failed for ${chatId.slice(0, 8)}: ${getErrorMessage(error)}`,
        );
      }
    }),
  );
}
