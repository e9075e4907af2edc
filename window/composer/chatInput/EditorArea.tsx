import { type KeyboardEvent, useEffect, useRef, useState } from "react";
import { isLocalModelId, isLocalPreset } from "../../catalogue";
import { promptInputStore } from "../../chat";
import { useCurrentProjectPath, useProviders } from "../../core";
import { useTranslation } from "../../i18n";
import { isText, whenUncovered } from "../../keyboard";
import { isFocusLost } from "../../kit";
import { useIsActivePane } from "../../transcript";
import { useDictationStore } from "../../voice";
import { ChatInputEditor } from "../editor/ChatInputEditor";
import { handleComposerChange } from "../intake/handleComposerChange";
import { handleComposerMediaPaste } from "../intake/handleComposerMediaPaste";
import { copyPillContents, pastePillContents } from "../intake/pillContents";
import { modelLabel } from "../models/chatModels";
import { useComposer } from "./composerContext";
import { changeComposer, useComposerState } from "./composerStore";
import styles from "./EditorArea.module.css";
import { EditorDropdowns } from "./EditorDropdowns";
import { usePromptField } from "./promptFields";

interface EditorAreaProps {
  onKeyDown(event: KeyboardEvent<HTMLElement>): void;
  /** called when the user wants to write but no model is chosen */
  onMissingModel(): void;
}

export function EditorArea({ onKeyDown, onMissingModel }: EditorAreaProps) {
  const { t } = useTranslation();
  const { chatId, editor, models } = useComposer();
  const hasModel = models.effectivePreset !== null;
  const projectPath = useCurrentProjectPath();
  const hasProject = Boolean(projectPath);
  const isActivePane = useIsActivePane();
  const isFocused = useComposerState(chatId, "isEditorFocused");
  const text = usePromptField(chatId, "text");
  const isDictated = useDictationStore(
    (dictation) =>
      dictation.ownerChatSessionId === chatId && (dictation.isListening || dictation.isTranscribing),
  );
  useFocusAtFirst(hasProject && hasModel);
  useFocusAfterDictation(isDictated, text);
  // Only the initial content. After that, the editor keeps its own state.
  const [initialState] = useState(() => promptInputStore.getState().getInput(chatId).editorStateJSON);

  const isLocal = isLocalPreset(models.intendedPreset, useProviders());
  const label = modelLabel(models.intendedPreset);
  // For a model that is no longer listed, the label may be just an id, which isn't shown.
  const awayModel = isLocal && !isLocalModelId(label) && label;
  const placeholder = () => {
    if (!hasProject) return t("chat:input.statePlaceholder.loading");
    if (!hasModel && awayModel) return t("chat:input.statePlaceholder.serverAway", { model: awayModel });
    if (!hasModel) return t("chat:input.statePlaceholder.selectModel");
    return isFocused ? null : t("chat:input.statePlaceholder.default");
  };

  return (
    <div className={styles.area}>
      <EditorDropdowns />
      <ChatInputEditor
        ref={editor}
        id={`prompt-${chatId}`}
        className="vantre-chat-input__editable"
        label={t("common:labels.message")}
        value={text}
        initialStateJSON={initialState}
        placeholder={placeholder()}
        disabled={!hasProject || !hasModel}
        readOnly={isDictated}
        onChange={(changed, caret) => {
          handleComposerChange(chatId, changed, caret);
          if (isDictated) editor.current?.scrollToEnd();
        }}
        onStateChange={(state, changed) =>
          promptInputStore.getState().persistEditorState(chatId, changed ? state : null, changed)
        }
        onKeyDown={onKeyDown}
        onMediaPaste={(event) => handleComposerMediaPaste(chatId, event)}
        onTextDrop={(data) => pastePillContents(chatId, projectPath ?? "", data)}
        onCopy={(data) => copyPillContents(chatId, data)}
        onFocus={() => changeComposer(chatId, { isEditorFocused: true })}
        onBlur={() => changeComposer(chatId, { isEditorFocused: false })}
      />
      {isActivePane && !text && !isFocused && hasModel && <span className={styles.caret} />}
      {hasProject && !hasModel && (
        <button
          type="button"
          tabIndex={-1}
          aria-label={t("chat:input.statePlaceholder.selectModel")}
          className={styles.missingModel}
          onClick={onMissingModel}
        />
      )}
    </div>
  );
}

/** the chat whose composer was removed a moment ago */
let justLeft: string | undefined;

/** Focuses the editor when the chat is shown, or once it has a model. */
function useFocusAtFirst(canWrite: boolean): void {
  const { chatId, editor } = useComposer();
  const isActivePane = useIsActivePane();
  const isWaiting = useRef(true);
  const isDrawnAnew = useRef(false);
  const hasWaited = useRef(false);
  useEffect(() => {
    // When the agent opens a page, the composer is created again while the user may be typing.
    isDrawnAnew.current = justLeft === chatId;
    return () => {
      // A removed element sends no blur event.
      changeComposer(chatId, { isEditorFocused: false });
      justLeft = chatId;
      setTimeout(() => {
        justLeft = undefined;
      });
    };
  }, [chatId]);
  useEffect(() => {
    if (!canWrite) hasWaited.current = true;
    if (!isWaiting.current || !canWrite) return;
    // A dialog may be open, for example the one for a model's first API key.
    if (isActivePane && document.activeElement?.closest("[aria-modal]"))
      return whenUncovered(() => {
        isWaiting.current = false;
        if (isFocusLost()) editor.current?.focus();
      });
    isWaiting.current = false;
    // While a local model was starting, the user may have begun to type elsewhere.
    const isBusy = hasWaited.current && !isFocusLost() && isText(document.activeElement);
    if (!isActivePane || isBusy) return;
    if (!isDrawnAnew.current) editor.current?.focus();
    else if (document.activeElement === document.body) editor.current?.focusEnd();
  }, [editor, canWrite, isActivePane]);
}

/** Moves the caret behind the dictated text, unless the user has moved the focus meanwhile. */
function useFocusAfterDictation(isDictated: boolean, text: string): void {
  const { editor } = useComposer();
  const textAtStart = useRef<string>(undefined);
  useEffect(() => {
    const before = textAtStart.current;
    textAtStart.current = isDictated ? (before ?? text) : undefined;
    if (isDictated || before === undefined || useDictationStore.getState().ownerChatSessionId) return;
    const focused = document.activeElement;
    // If nothing was dictated, a selection stays: the dictation key may have been part of a shortcut.
    if (
      focused?.matches("body, [data-voice-button]") ||
      (text !== before && editor.current?.contains(focused))
    )
      editor.current?.focusEnd();
  }, [editor, isDictated, text]);
}
