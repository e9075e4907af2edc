/*
 * Records an edit in the stores; `holdPillContents` runs last because it matches mentions against
 * the text just stored.
 */
import { promptInputStore } from "../../chat";
import { changeComposer } from "../chatInput/composerStore";
import { holdPillContents } from "./pillContents";

export function handleComposerChange(chatId: string, text: string, caretOffset: number): void {
  changeComposer(chatId, { caretOffset });
  promptInputStore.getState().setInput(chatId, { text });
  holdPillContents(chatId);
}
