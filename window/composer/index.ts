/**
 * Where the user writes. The text lives in `promptInputStore`, and the composer only shows it, so a chat can
 * leave the screen in the middle of a word, or of an upload. Mentions are tokens in the text, which the editor
 * draws as pills. `intake/pillContents.ts` keeps what each stands for until the message is sent.
 *
 * `send/submitChatInput.ts` reads everything a message needs, takes its place in the chat's queue and only
 * then empties the composer. Whatever can't be sent comes back with `giveBack`, before what was written since.
 * While a turn runs, the user's words join it with what they mention (`dock/steerWaiting.ts`); commands and skills
 * wait, and none overtakes another.
 *
 * Files travel as bytes over HTTP into the chat's folder, and messages name them. A file is made ready when it's
 * attached, or refused (`attachments/attachmentList.ts`), so nothing that was accepted is left out later.
 */

export { attachFileWithPendingChip } from "./attachments/pendingUploads";
export { useFeatureAnnouncementStore } from "./banners/announcements/featureAnnouncementStore";
export { composerForContext, composerForTranscript } from "./forRoomsBelow";
export { handleTerminalCapture, type TerminalOutput } from "./intake/handleTerminalCapture";
export { handOverFile } from "./intake/handOverFile";
export { connectComposer } from "./needs";
export { abortSessionWorkflow } from "./stop/abortSessionWorkflow";
export { followStops } from "./stop/followStops";
export { stopChat } from "./stop/stopChat";
export { StudioComposerModeTrack } from "./studioMode/StudioComposerModeTrack";
export { isActiveProviderLocal } from "./suggestions/isActiveProviderLocal";
export { usePromptSuggestionStore } from "./suggestions/promptSuggestionStore";
