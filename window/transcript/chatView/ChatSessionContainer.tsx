import { useEffect } from "react";
import { hasUsableProvider } from "../../catalogue";
import { chatStore, useChatStore, usePromptInputStore, useTabStore } from "../../chat";
import { useApiKeyValidationStatus, useAuthStore, usePaneLayoutStore, useProviders } from "../../core";
import { MessageDiffView } from "../../edits";
import { deliverUserMessage } from "../../engine";
import { useLocalEngineStore } from "../../models";
import { ChatIdProvider, SubagentTabContext } from "../chatContext/chatId";
import { useChatField } from "../chatContext/chatSelectors";
import styles from "./ChatSessionContainer.module.css";
import { ChatUI } from "./ChatUI";
import { NoModelsCard } from "./NoModelsCard";

interface ChatSessionContainerProps {
  chatId: string;
  paneId?: string;
}

function useHasWords(chatId: string): boolean {
  const hasMessages = useChatStore(({ _messagesBySession }) =>
    Boolean(_messagesBySession.get(chatId)?.length),
  );
  const hasDraft = usePromptInputStore(({ _inputsBySession }) => {
    const { text = "", attachments = [] } = _inputsBySession.get(chatId) ?? {};
    return text.trim() !== "" || attachments.length > 0;
  });
  return hasMessages || hasDraft;
}

/** Everything a pane shows of a chat: the conversation, or the changes that one of its replies made. */
export function ChatSessionContainer({ chatId, paneId }: ChatSessionContainerProps) {
  const hasBilling = useAuthStore((state) => state.hasBilling);
  const hasModels = hasUsableProvider(useProviders(), useApiKeyValidationStatus(), hasBilling);
  const canStartOne = useLocalEngineStore(({ installed }) => Boolean(installed?.length));
  const hasWords = useHasWords(chatId);
  const viewMode = useChatField(chatId, "viewMode");
  const openedMessage = useChatField(chatId, "openedMessageInDiffUI");
  const openedToolCall = useChatField(chatId, "openedFileDiffToolCallId");
  const isSubagentTab = useTabStore(({ tabs }) =>
    tabs.some((tab) => (tab.id === chatId || tab.chatId === chatId) && Boolean(tab.subagentTaskId)),
  );
  const isActivePane = usePaneLayoutStore(({ activePaneId }) => !paneId || paneId === activePaneId);

  // A chat can be shown without being selected, for example when the tab in front of it is dragged away.
  useEffect(() => {
    const { ensureSessionHydrated } = chatStore.getState();
    ensureSessionHydrated(chatId).catch(() => {});
  }, [chatId]);

  // Without a model, a chat that has messages or a draft is shown anyway. Its composer says what is missing.
  if (!hasModels && !canStartOne && !hasWords) return <NoModelsCard />;
  if (viewMode === "diff" && openedMessage)
    return (
      <MessageDiffView
        chatId={chatId}
        messageId={openedMessage}
        toolCallId={openedToolCall}
        isActive={isActivePane}
        onRetryPrompt={({ promptAppendMessage }) => void deliverUserMessage(chatId, promptAppendMessage)}
      />
    );
  return (
    <SubagentTabContext value={isSubagentTab}>
      <ChatIdProvider chatId={chatId} paneId={paneId}>
        <div id={`composer-${chatId}`} className={styles.chat}>
          <ChatUI />
        </div>
      </ChatIdProvider>
    </SubagentTabContext>
  );
}
