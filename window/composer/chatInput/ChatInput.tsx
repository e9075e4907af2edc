import { useEffect } from "react";
import { usePromptInputStore } from "../../chat";
import { getErrorMessage } from "../../core";
import { orchestrationService } from "../../engine";
import { useTranslation } from "../../i18n";
import { useChatId, useSessionInputSelector, useSessionIsGeneratingSelector } from "../../transcript";
import { Button } from "../../workspace/kit";
import { abortSessionWorkflow } from "../stop/abortSessionWorkflow";
import styles from "./ChatInput.module.css";
import { showComposerError, useComposerError } from "./composerError";

/** The area below a chat in which the user writes, sends and stops. */
export function ChatInput() {
  const chatId = useChatId();
  return chatId && <Composer key={chatId} chatId={chatId} />;
}

function Composer({ chatId }: { chatId: string }) {
  const { t } = useTranslation();
  const { text } = useSessionInputSelector();
  const isGenerating = useSessionIsGeneratingSelector();
  const error = useComposerError(chatId);
  const { setInput, getInput } = usePromptInputStore.getState();
  const canSend = text.trim() !== "" && !isGenerating;
  useEffect(() => showComposerError(chatId, null), [chatId]);

  const send = () => {
    if (!canSend) return;
    const sent = getInput(chatId).text;
    setInput(chatId, { text: "" });
    orchestrationService
      .handleUserMessage({ sessionId: chatId, userText: sent })
      .catch((failure) => showComposerError(chatId, getErrorMessage(failure)));
  };

  return (
    <div className={styles.composer}>
      {error && (
        <p role="alert" className={styles.error}>
          {error}
        </p>
      )}
      <textarea
        className={styles.editor}
        aria-label={t("chat:input.statePlaceholder.default")}
        placeholder={t("chat:input.statePlaceholder.default")}
        value={text}
        onChange={(event) => setInput(chatId, { text: event.target.value })}
        onKeyDown={(event) => {
          if (event.key !== "Enter" || event.shiftKey || event.nativeEvent.isComposing) return;
          event.preventDefault();
          send();
        }}
      />
      {isGenerating ? (
        <Button onClick={() => void abortSessionWorkflow(chatId)}>{t("common:buttons.stop")}</Button>
      ) : (
        <Button variant="primary" disabled={!canSend} onClick={send}>
          {t("common:buttons.send")}
        </Button>
      )}
    </div>
  );
}
