import { type MouseEvent, memo, useContext } from "react";
import type { AssistantMessageData } from "../../../contract";
import { chatStore, useChatStore } from "../../chat";
import { copyText } from "../../kit";
import { SubagentTabContext } from "../chatContext/chatId";
import { useChatField } from "../chatContext/chatSelectors";
import { copyableReply } from "../footnote/formatMessageAsMarkdown";
import { ResponseFootnote } from "../footnote/ResponseFootnote";
import { ResponseProcessingDropdown } from "../status/ResponseProcessingDropdown";
import styles from "./AssistantMessage.module.css";
import { ResponseContentDisplay } from "./ResponseContentDisplay";
import { WakeSign } from "./WakeSign";

interface AssistantMessageProps {
  chatId: string;
  messageId: string;
}

const hasThoughts = (data: Partial<AssistantMessageData> | undefined): boolean =>
  Boolean(data?.reasoningData?.reasoningText?.length) ||
  Boolean(data?.responseContent?.some(({ type }) => type === "reasoning_block"));

export const AssistantMessage = memo(({ chatId, messageId }: AssistantMessageProps) => {
  const isReadOnly = useContext(SubagentTabContext);
  const showsThoughts = useChatStore((state) =>
    hasThoughts(state.getMessage(chatId, messageId)?.messageData as AssistantMessageData | undefined),
  );
  const isLatest = useChatStore((state) => state.isMessageLatest(chatId, messageId));
  const isGenerating = useChatField(chatId, "isGenerating");

  const copy = async (event: MouseEvent) => {
    const message = chatStore.getState().getMessage(chatId, messageId);
    if (message) await copyText(copyableReply(message, event.ctrlKey || event.metaKey));
  };
  return (
    <div className={styles.message}>
      <WakeSign chatId={chatId} messageId={messageId} />
      {!showsThoughts && <ResponseProcessingDropdown chatId={chatId} messageId={messageId} />}
      <ResponseContentDisplay sessionId={chatId} messageId={messageId} />
      {!isReadOnly && (
        <ResponseFootnote
          sessionId={chatId}
          messageId={messageId}
          showCopyButton={!(isLatest && isGenerating)}
          handleCopyAssistantText={copy}
        />
      )}
    </div>
  );
});
