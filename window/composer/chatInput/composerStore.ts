import { create } from "zustand";
import type { SlashCommand } from "../../../contract";
import { promptInputStore } from "../../chat";

/** The chip of a file that is being attached. */
export interface PendingUpload {
  id: string;
  name: string;
  isImage: boolean;
  /** an object URL of an image */
  previewUrl: string | null;
}

/** What a composer knows of its chat besides the message being written. */
export interface ComposerState {
  /** what went wrong last */
  error: string | null;
  /** in the text that the editor reports */
  caretOffset: number;
  isEditorFocused: boolean;
  /** the one that the message begins with, when it was picked from the list; a skill can have the same name */
  pickedCommand: SlashCommand | null;
  uploads: readonly PendingUpload[];
  isCompacting: boolean;
  /** the mention of the resource that is being read */
  resourceBeingRead: string | null;
  /** the chat's command, its list of commands or a resource is being waited for, so nothing else is sent */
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

/** By chat, so that work begun in one chat reports there, whatever the composer shows by then. */
const useComposers = create<Record<string, ComposerState>>()(() => ({}));

export const getComposerState = (chatId: string): ComposerState => useComposers.getState()[chatId] ?? INITIAL;

export const useComposerState = <Name extends keyof ComposerState>(
  chatId: string,
  name: Name,
): ComposerState[Name] => useComposers((composers) => (composers[chatId] ?? INITIAL)[name]);

export const changeComposer = (chatId: string, change: Partial<ComposerState>): void =>
  useComposers.setState({ [chatId]: { ...getComposerState(chatId), ...change } });

/** Whether the message waits for a resource's content. It doesn't once the user has removed the mention. */
export const isReadingResource = (chatId: string): boolean => {
  const { resourceBeingRead } = getComposerState(chatId);
  return (
    resourceBeingRead !== null &&
    promptInputStore.getState().getInput(chatId).text.includes(resourceBeingRead)
  );
};

export const isTakingIn = (chatId: string): boolean =>
  getComposerState(chatId).uploads.length > 0 || isReadingResource(chatId);

/** Waits until all files and resources are in the message. Answers whether nothing went wrong meanwhile. */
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

/** Adds an error to those that are shown, so that each of several refused files is named. */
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

/** Shows one text above the chat's composer for a while; a new text takes its place. */
export function showComposerError(chatId: string, error: string | null): void {
  clearTimeout(errorTimers.get(chatId));
  if (error !== getComposerState(chatId).error) changeComposer(chatId, { error });
  if (error)
    errorTimers.set(
      chatId,
      setTimeout(() => changeComposer(chatId, { error: null }), ERROR_MS),
    );
}
