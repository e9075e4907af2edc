/**
 * Where the user writes a message. Its text is kept in `promptInputStore` and only shown here, so the user
 * can switch chats in the middle of a word or an upload. Mentions are tokens in the text, which the editor
 * draws as pills. `intake/pillContents.ts` keeps the content of each until the message is sent.
 *
 * `send/submitChatInput.ts` reads everything that a message needs, reserves its place in the chat's queue,
 * and only then empties the composer. If a message can't be sent, `giveBack` puts it back before any newer
 * text. While a turn is running, new messages can join it (`dock/steerWaiting.ts`). Commands, skills and
 * selected files wait for the next turn, and all messages keep their order.
 *
 * Attached files are uploaded over HTTP into the chat's folder. They are processed, or refused, when they are
 * attached (`attachments/attachmentList.ts`), so that no accepted file is missing later.
 */

export { attachFileWithPendingChip } from "./attachments/pendingUploads";
export { useFeatureAnnouncementStore } from "./banners/announcements/featureAnnouncementStore";
export { composerForContext, composerForTranscript } from "./forRoomsBelow";
export { handleTerminalCapture, type TerminalOutput } from "./intake/handleTerminalCapture";
export { handOverFile } from "./intake/handOverFile";
export { type ComposerNeeds, connectComposer } from "./needs";
export { abortSessionWorkflow } from "./stop/abortSessionWorkflow";
export { followStops } from "./stop/followStops";
export { stopChat } from "./stop/stopChat";
export { StudioComposerModeTrack } from "./studioMode/StudioComposerModeTrack";
export { isActiveProviderLocal } from "./suggestions/isActiveProviderLocal";
export { usePromptSuggestionStore } from "./suggestions/promptSuggestionStore";
