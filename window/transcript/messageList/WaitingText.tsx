import { memo, useEffect, useRef } from "react";
import type { AssistantMessageData } from "../../../contract";
import { chatStore, getSentText, withMentionLabels } from "../../chat";
import { readUserText } from "../userMessage/UserText";
import styles from "./ChatMessageRow.module.css";
import { whenIdle } from "./whenIdle";

/** Removes the marks of bold text, headings, code and links. */
const withoutMarks = (markdown: string): string =>
  markdown.replace(/\[([^\]\n]*)\]\([^)\s]*\)/g, "$1").replace(/\*\*|__|`|^#{1,6} /gm, "");

function textOf(chatId: string, messageId: string): string {
  const message = chatStore.getState().getMessage(chatId, messageId);
  if (!message) return "";
  if (message.isUser) return withMentionLabels(readUserText(getSentText(message)).text);
  const { responseContent = [] } = message.messageData as Partial<AssistantMessageData>;
  const texts = responseContent.map(({ type, content }) =>
    type === "raw_text" && typeof content === "string" ? content : "",
  );
  return withoutMarks(texts.filter(Boolean).join("\n"));
}

/**
 * The words of messages that aren't drawn yet, so that the browser can find, select and copy them. They are
 * added when the window is idle.
 */
export const WaitingText = memo(({ chatId, ids }: { chatId: string; ids: readonly string[] }) => {
  const place = useRef<HTMLDivElement>(null);
  useEffect(() => {
    return whenIdle(() => {
      const text = ids.map((id) => textOf(chatId, id)).join("\n\n");
      if (place.current) place.current.textContent = text;
    });
  }, [chatId, ids]);
  return <div ref={place} className={styles.waiting} />;
});
