/*
 * Draws one reply of the assistant: the wake sign, a processing dropdown as long as there are no
 * thoughts, the content, and at the end either the error text or the footnote. The message is
 * looked up in the chat store by its ids, and the selectors narrow it down to the little that's
 * needed here. The footnote gets the copy handler, which reads the message again when it's used.
 */
import { type MouseEvent, memo, useContext, useRef } from "react";
import type { AssistantMessageData } from "../../../contract";
import { chatStore, useChatStore } from "../../chat";
import { translateFailure } from "../../context";
import { copyText } from "../../kit";
import { SubagentTabContext } from "../chatContext/chatId";
import { useChatField } from "../chatContext/chatSelectors";
import { copyableReply } from "../footnote/formatMessageAsMarkdown";
import { ResponseFootnote } from "../footnote/ResponseFootnote";
import { structureOfReply } from "../markdown/copyStructure";
import { streamingRevealTracker } from "../reveal/streamingRevealTracker";
import { ResponseProcessingDropdown } from "../status/ResponseProcessingDropdown";
import styles from "./AssistantMessage.module.css";
import { ResponseContentDisplay } from "./ResponseContentDisplay";
import { WakeSign } from "./WakeSign";

interface AssistantMessageProps {
  chatId: string;
  messageId: string;
}

/**
 * Thoughts may be in the separate reasoning data or among the content items, so both are checked.
 * An empty reasoningText doesn't count, but a reasoning block does, even without text.
 */
const hasThoughts = (data: Partial<AssistantMessageData> | undefined): boolean =>
  Boolean(data?.reasoningData?.reasoningText?.length) ||
  Boolean(data?.responseContent?.some(({ type }) => type === "reasoning_block"));

export const AssistantMessage = memo(({ chatId, messageId }: AssistantMessageProps) => {
  const isReadOnly = useContext(SubagentTabContext);
  const showsThoughts = useChatStore((state) =>
    hasThoughts(state.getMessage(chatId, messageId)?.messageData as AssistantMessageData | undefined),
  );
  const failure = useChatStore(
    (state) =>
      (state.getMessage(chatId, messageId)?.messageData as AssistantMessageData | undefined)?.errorMessage,
  );
  const isLatest = useChatStore((state) => state.isMessageLatest(chatId, messageId));
  // This belongs to the whole chat, not to this reply. Combined with isLatest, it hides the copy
  // button of the running reply, while older replies keep theirs.
  const isGenerating = useChatField(chatId, "isGenerating");

  const reply = useRef<HTMLDivElement>(null);
  const copy = async (event: MouseEvent) => {
    // Read at the click instead of being subscribed to, so the copy holds what has arrived by
    // then.
    const message = chatStore.getState().getMessage(chatId, messageId);
    if (!message) return;
    // Holding Ctrl or Cmd during the click adds the edits to the copied text, and then no
    // structure is taken from the drawn reply.
    const includesEdits = event.ctrlKey || event.metaKey;
    // The shown texts don't contain the edits, and for a moment after the reply's end they aren't complete.
    const isWhole = !includesEdits && !streamingRevealTracker.isRevealing(chatId);
    const html = isWhole && reply.current ? structureOfReply(reply.current) : "";
    await copyText(copyableReply(message, includesEdits), html);
  };
  return (
    <div ref={reply} className={styles.message}>
      <WakeSign chatId={chatId} messageId={messageId} />
      {!showsThoughts && <ResponseProcessingDropdown chatId={chatId} messageId={messageId} />}
      <ResponseContentDisplay sessionId={chatId} messageId={messageId} />
      {isReadOnly ? (
        failure && <p className={styles.failure}>{translateFailure(failure)}</p>
      ) : (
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
