import { promptInputStore } from "../../chat";
import { i18n } from "../../i18n";
import { isText } from "../../keyboard";
import { dictationController } from "../../voice";
import { changeComposer, getComposerState, showComposerError } from "../chatInput/composerStore";
import { selectMentionedFiles, unselectFiles } from "../chatInput/selectedFiles";
import { forgetPillContents } from "../intake/pillContents";
import { isActiveProviderLocal } from "../suggestions/isActiveProviderLocal";
import type { Submission } from "./submission";

/** Ignores dictated words that arrive late, since they belong to the message that was sent. */
export function discardDictation(chatId: string): void {
  dictationController.discardWordsFor(chatId);
}

/** Empties the composer and deletes the draft. */
export function clearComposerForSend({ chatId, projectPath, projectDescription, input }: Submission): void {
  const shortcut = input.pendingShortcut;
  if (shortcut && projectPath)
    window.shortcutsAPI
      ?.consumeForProject(projectPath, shortcut.kind, shortcut.prompt, {
        projectDescription,
        locale: i18n.language,
        activeProviderIsLocal: isActiveProviderLocal(),
      })
      .catch(() => {});
  discardDictation(chatId);
  forgetPillContents(chatId);
  const { discard, requestFocus } = promptInputStore.getState();
  discard(chatId);
  // The message may have waited for an upload. If the user types elsewhere by now, the focus stays there.
  if (getComposerState(chatId).isEditorFocused || !isText(document.activeElement)) requestFocus();
  if (input.workflowMode === "manual") selectMentionedFiles(chatId, input.fileMentionContexts);
  else unselectFiles(chatId);
  showComposerError(chatId, null);
  changeComposer(chatId, { caretOffset: 0 });
}
