/*
 * Builds the input area of one chat: notices, attachments, editor and controls. It opens the
 * chat's input in the store, then shares the chat id, the editor handle, the models and the
 * condensed flag with its parts through a context. Hooks connect it to events from outside, to
 * letters typed elsewhere and to Escape. Permission mode and its menu are held here because both
 * the editor's keys and the controls need them.
 */
import { useCallback, useEffect, useMemo, useRef, useState } from "react";
import { chatStore, promptInputStore } from "../../chat";
import { useCurrentProjectPath } from "../../core";
import { useStrayLetters } from "../../kit";
import { useIsActivePane } from "../../transcript";
import { findMediaProblem } from "../attachments/findMediaProblem";
import { ControlsRow } from "../controls/ControlsRow";
import { ComposerDock } from "../dock/ComposerDock";
import type { ChatInputEditorHandle } from "../editor/plugins/EditorHandlePlugin";
import { type ChatModels, useChatModels } from "../models/chatModels";
import { ChatLocalEngineNotice } from "../notices/ChatLocalEngineNotice";
import { SmallWindowNotice } from "../notices/SmallWindowNotice";
import { usePermissionMenu } from "../permissionMode/usePermissionMenu";
import { usePermissionMode } from "../permissionMode/usePermissionMode";
import { useEscapeKey } from "../stop/useEscapeKey";
import { FileStrip } from "../strips/FileStrip";
import { ImageStrip } from "../strips/ImageStrip";
import { SelectedFiles } from "../strips/SelectedFiles";
import { PromptTokensProvider } from "../tokens/promptTokens";
import styles from "./Composer.module.css";
import { ComposerContext } from "./composerContext";
import { showComposerError } from "./composerStore";
import { EditorArea } from "./EditorArea";
import { ErrorLine } from "./ErrorLine";
import { handleComposerKeyDown } from "./handleComposerKeyDown";
import { useComposerEvents } from "./useComposerEvents";
import { usePassingBack } from "./usePassingBack";

/** Below this width in px, the controls show only icons. */
const CONDENSED_WIDTH = 700;
/**
 * How long the model stays highlighted after the editor area reports that none is chosen.
 */
const HIGHLIGHT_MS = 900;

/** The composer of one chat. Its content is kept in `promptInputStore`, so it can be removed and shown again. */
export function Composer({ chatId }: { chatId: string }) {
  // The initializer of the state serves to run this once, during the first render, so the input is
  // open before the hooks and children below read it. It doesn't run again for another chatId, so
  // each chat needs its own instance, which ChatInput ensures with a key.
  useState(() => promptInputStore.getState().openInput(chatId));
  useEffect(() => {
    const projectPath = chatStore.getState().getSessionProject(chatId);
    // Recalling needs the project's path and is skipped for a chat without one. It runs after the
    // first render, so the composer doesn't wait for it.
    if (projectPath) void promptInputStore.getState().recall(chatId, projectPath);
  }, [chatId]);
  const area = useRef<HTMLDivElement>(null);
  const editor = useRef<ChatInputEditorHandle>(null);
  const isCondensed = useIsNarrow(area);
  const models = useChatModels(chatId);
  // Kept stable, since a new object at each render would make all users of the context render
  // again.
  const place = useMemo(() => ({ chatId, editor, models, isCondensed }), [chatId, models, isCondensed]);

  const { permissionMode, setPermissionMode } = usePermissionMode(chatId, useCurrentProjectPath());
  const menu = usePermissionMenu(permissionMode, setPermissionMode);
  const [isModelHighlighted, highlightModel] = useFlag(HIGHLIGHT_MS);
  const passingBack = usePassingBack();
  useComposerEvents(place);
  // Gets false instead of the callbacks while another pane is active, so that just one composer
  // takes letters typed outside an input.
  useStrayLetters(
    area,
    useIsActivePane() && {
      focus: () => editor.current?.focusEnd(),
      // Reads the store at the time of the call, so typing needn't render the composer again.
      hasBegun: () => promptInputStore.getState().getInput(chatId).text !== "",
    },
  );
  useMediaCheck(chatId, models);
  useEscapeKey(
    chatId,
    area,
    useCallback(() => editor.current?.focus(), []),
  );

  return (
    <ComposerContext value={place}>
      <div
        ref={area}
        className={styles.composer}
        data-component="ChatInput"
        data-session-id={chatId}
        data-companion-target="chat-input"
        data-condensed={isCondensed || undefined}
        data-model-highlighted={isModelHighlighted || undefined}
        {...passingBack.handlers}
      >
        <ErrorLine />
        <PromptTokensProvider>
          <SelectedFiles />
          <ChatLocalEngineNotice />
          <SmallWindowNotice />
          <div className={styles.frame}>
            <ComposerDock sessionId={chatId} />
            <ImageStrip />
            <FileStrip />
            <EditorArea
              onKeyDown={(event) => !passingBack.goesOn(event) && handleComposerKeyDown(event, place, menu)}
              onMissingModel={highlightModel}
            />
            <ControlsRow mode={permissionMode} menu={menu} />
          </div>
        </PromptTokensProvider>
      </div>
    </ComposerContext>
  );
}

/** Warns if the newly chosen model can't take the attachments. */
function useMediaCheck(chatId: string, models: ChatModels): void {
  // Compared by provider and model name, as these stay equal when the settings produce new
  // objects.
  const { provider_id, model } = models.effectivePreset ?? {};
  // biome-ignore lint/correctness/useExhaustiveDependencies: the models are new objects after every change of settings
  useEffect(() => {
    // Runs on mounting and after a change of model, but not when an attachment is added. The input
    // is read from the store at that moment.
    const problem = findMediaProblem(promptInputStore.getState().getInput(chatId), models);
    if (problem) showComposerError(chatId, problem);
  }, [chatId, provider_id, model]);
}

function useIsNarrow(element: React.RefObject<HTMLElement | null>): boolean {
  const [isNarrow, setNarrow] = useState(false);
  useEffect(() => {
    if (!element.current) return;
    // A width of 0 means that the element isn't displayed and doesn't count as narrow. 650 px
    // condenses the controls, while exactly 700 px doesn't.
    const observer = new ResizeObserver(([{ contentRect }]) =>
      setNarrow(contentRect.width > 0 && contentRect.width < CONDENSED_WIDTH),
    );
    // The observer also reports once right after it starts, which sets the first value without a
    // resize.
    observer.observe(element.current);
    return () => observer.disconnect();
  }, [element]);
  return isNarrow;
}

/** A flag that resets itself after the given milliseconds. */
function useFlag(duration: number): [isSet: boolean, set: () => void] {
  const [isSet, setFlag] = useState(false);
  useEffect(() => {
    // Only a change of the flag starts a timer. Setting it again while it is set doesn't prolong
    // it: with 900 ms, a second call after 500 ms still ends 400 ms later.
    if (!isSet) return;
    const timer = setTimeout(() => setFlag(false), duration);
    // Stops the timer if the composer is removed before the time is up.
    return () => clearTimeout(timer);
  }, [isSet, duration]);
  return [isSet, () => setFlag(true)];
}
