import { create } from "zustand";
import type { SlashCommand } from "../../../contract";
import { promptInputStore } from "../../chat";

/** A file that is being attached, as its chip shows it. */
export interface PendingUpload {
  id: string;
  name: string;
  isImage: boolean;
  /** for an image: its object URL */
  previewUrl: string | null;
}

/** The state of a chat's composer, apart from the message being written. */
export interface ComposerState {
  error: string | null;
  /** the caret's position in the text that the editor reports */
  caretOffset: number;
  isEditorFocused: boolean;
  /** the command at the start of the message, if it was picked from the list; a skill can have the same name */
  pickedCommand: SlashCommand | null;
  uploads: readonly PendingUpload[];
  isCompacting: boolean;
  /** the mention of the MCP resource that is being read */
  resourceBeingRead: string | null;
  /** the composer waits for a command or for content that the message needs, so nothing else can be sent */
  isCommandRunning: boolean;
}

const INITIAL: ComposerState = {
  error: null,
  caretOffset: 0,
  isEditorFocused: false,
  pickedCommand: null,
  uploads: [],
  isCompacting: false,
  resourceBeingRead: null,
  isCommandRunning: false,
};

/** Stored by chat, so that an upload or command reports to its own chat, whichever chat is shown by then. */
const useComposers = create<Record<string, ComposerState>>()(() => ({}));

export const getComposerState = (chatId: string): ComposerState => useComposers.getState()[chatId] ?? INITIAL;

export const useComposerState = <Name extends keyof ComposerState>(
  chatId: string,
  name: Name,
): ComposerState[Name] => useComposers((composers) => (composers[chatId] ?? INITIAL)[name]);

export const changeComposer = (chatId: string, change: Partial<ComposerState>): void =>
  useComposers.setState({ [chatId]: { ...getComposerState(chatId), ...change } });

/** Whether the message waits for the content of a mentioned resource. Removing the mention ends that. */
export const isReadingResource = (chatId: string): boolean => {
  const { resourceBeingRead } = getComposerState(chatId);
  return (
    resourceBeingRead !== null &&
    promptInputStore.getState().getInput(chatId).text.includes(resourceBeingRead)
  );
};

export const isTakingIn = (chatId: string): boolean =>
  getComposerState(chatId).uploads.length > 0 || isReadingResource(chatId);

/** Waits until all files and resources were added. Returns whether that worked without an error. */
export const takenIn = (chatId: string): Promise<boolean> =>
  new Promise((resolve) => {
    const { error: before } = getComposerState(chatId);
    let isWell = true;
    const look = () => {
      const { error } = getComposerState(chatId);
      isWell &&= error === null || error === before;
      if (isTakingIn(chatId)) return;
      for (const stop of stops) stop();
      resolve(isWell);
    };
    const stops = [useComposers.subscribe(look), promptInputStore.subscribe(look)];
  });

/** Adds an error to those in view, so that each of several refused files is named. */
export function addComposerError(chatId: string, error: string): void {
  const shown = getComposerState(chatId).error?.split("\n") ?? [];
  showComposerError(chatId, [...new Set([...shown, error])].join("\n"));
}

export function removeComposerError(chatId: string, error: string): void {
  const shown = getComposerState(chatId).error?.split("\n") ?? [];
  showComposerError(chatId, shown.filter((line) => line !== error).join("\n") || null);
}

const ERROR_MS = 5000;
const errorTimers = new Map<string, ReturnType<typeof setTimeout>>();

/** Shows an error above the chat's composer for a while, in place of the earlier one. */
export function showComposerError(chatId: string, error: string | null): void {
  clearTimeout(errorTimers.get(chatId));
  if (error !== getComposerState(chatId).error) changeComposer(chatId, { error });
  if (error)
    errorTimers.set(
      chatId,
      setTimeout(() => changeComposer(chatId, { error: null }), ERROR_MS),
    );
}
