/*
 * Shows the messages of one chat as plain paragraphs, with a text box below them. Sending hands
 * the text to `runPlainTurn`, which writes question and answer into the chat store; the component
 * sees them through its subscriptions. Only the draft and the last error are local state.
 */
import { useState } from "react";
import type { AssistantMessageData, ChatMessage } from "../../../contract";
import { chatStore, isUserMessage, useChatStore } from "../../chat";
import { getErrorMessage } from "../../core";
import { Button } from "../../workspace/kit";
import styles from "./plain.module.css";
import { runPlainTurn } from "./runPlainTurn";

/**
 * Of an assistant's message only the raw text segments are shown. Segments of other types add an
 * empty string.
 */
const textOf = (message: ChatMessage): string =>
  isUserMessage(message)
    ? chatStore.getState().getUserMessageText(message)
    : ((message.messageData as AssistantMessageData).responseContent ?? [])
        .map((segment) => (segment.type === "raw_text" ? segment.content : ""))
        .join("");

/** Stands for the transcript and the composer until they are built. */
export function PlainChat({ chatId }: { chatId: string }) {
  // The fallback stays outside the selector: a new array made inside it would look like a changed
  // state at each comparison.
  const messages = useChatStore((state) => state._messagesBySession.get(chatId)) ?? [];
  const isGenerating = useChatStore((state) => state.generatingSessionIds.includes(chatId));
  const [text, setText] = useState("");
  const [error, setError] = useState<string>();

  const send = () => {
    setText("");
    setError(undefined);
    // `text` is still the typed text here, because `setText` only takes effect with the next
    // render.
    runPlainTurn(chatId, text.trim()).catch((failure) => setError(getErrorMessage(failure)));
  };

  return (
    <div className={styles.chat}>
      <div className={styles.messages}>
        {messages.map((message) => (
          <p key={message.id} className={message.isUser ? styles.user : undefined}>
            {textOf(message)}
          </p>
        ))}
        {error && <p role="alert">{error}</p>}
      </div>
      <form
        className={styles.composer}
        onSubmit={(event) => {
          event.preventDefault();
          send();
        }}
      >
        <textarea
          aria-label="Message"
          placeholder="Ask something"
          value={text}
          onChange={(event) => setText(event.target.value)}
          onKeyDown={(event) => {
            // Shift+Enter keeps its normal meaning and adds a line.
            if (event.key !== "Enter" || event.shiftKey) return;
            event.preventDefault();
            // Enter in a textarea doesn't submit the form, so the conditions of the Send button
            // are repeated here. While an answer is generated, the draft stays as it is.
            if (text.trim() && !isGenerating) send();
          }}
        />
        <Button type="submit" variant="primary" busy={isGenerating} disabled={!text.trim()}>
          Send
        </Button>
      </form>
    </div>
  );
}
