/*
 * A text box for the chat around it, found through `useChatId`. Sending passes the text to
 * `deliverUserMessage`; while the chat store lists the chat as generating, a Stop button calls
 * `stopChat`. The draft and the last error are local.
 */
import { useState } from "react";
import { useChatStore } from "../../chat";
import { getErrorMessage } from "../../core";
import { deliverUserMessage } from "../../engine";
import { useChatId } from "../../transcript";
import { Button } from "../../workspace/kit";
import styles from "./plain.module.css";
import { stopChat } from "./stopChat";

/** Stands for the composer until it's built. */
export function PlainComposer() {
  const chatId = useChatId() ?? "";
  const isGenerating = useChatStore((state) => state.generatingSessionIds.includes(chatId));
  const [text, setText] = useState("");
  const [error, setError] = useState<string>();

  const send = () => {
    // The box is emptied before delivery has succeeded. A failure shows its message but doesn't
    // bring the draft back.
    setText("");
    setError(undefined);
    deliverUserMessage(chatId, text.trim()).catch((failure) => setError(getErrorMessage(failure)));
  };

  return (
    <div className={styles.composer}>
      {error && <p role="alert">{error}</p>}
      <textarea
        aria-label="Message"
        placeholder="Ask something"
        value={text}
        onChange={(event) => setText(event.target.value)}
        onKeyDown={(event) => {
          // Enter sends and Shift+Enter adds a line. During generation Enter does neither, and the
          // draft is kept.
          if (event.key !== "Enter" || event.shiftKey) return;
          event.preventDefault();
          if (text.trim() && !isGenerating) send();
        }}
      />
      {isGenerating && <Button onClick={() => void stopChat(chatId)}>Stop</Button>}
      <Button variant="primary" busy={isGenerating} disabled={!text.trim()} onClick={send}>
        Send
      </Button>
    </div>
  );
}
