/**
 * Draws a chat from its stored messages; nothing on screen holds a truth of its own. `messageList/` makes
 * rows only for groups of messages that come near the view, and keeps their heights, so a chat of thousands
 * opens like a short one; of the others it has the words, for the browser's search. `createListScroll.ts`
 * alone decides where the list stands. A reply is one markdown document, whatever the agent did between its
 * texts: they share notes and links (`markdown/definitions.ts`), and commands are blocks in them. What
 * streams in is cut into pieces that read the same alone (`markdown/splitMarkdown.ts`); only the last is read
 * again with each word. The list, and the Markdown parser with it, is loaded when a chat first has a message
 * (`views.ts`).
 *
 * Questions for consent are kept once for each chat (`permissions/permissionStore.ts`), whichever views show
 * them, also after a reload. Each shows the whole act (`permissions/WholeAct.tsx`), and takes the keyboard
 * only while it is wholly in view, from somebody who does nothing else (`answering/useAnswerFocus.tsx`).
 *
 * Text from a model is never markup: raw HTML stays text, except in a shown file, where `markdown/drawHtml.ts` draws
 * some of it. Links are judged by `links/classifyMarkdownLink.ts` from the place of their text
 * (`links/textPlace.ts`). Diagrams are drawn in a thread of their own and cleaned before they are shown or stored.
 */

export {
  ChatIdProvider,
  SubagentTabContext as ReadOnlyTranscriptContext,
  useChatId,
  useIsActivePane,
} from "./chatContext/chatId";
export {
  useIsChatEmpty,
  useSessionIsGeneratingSelector,
  useSessionMessagesSelector,
} from "./chatContext/chatSelectors";
export { ChatSessionContainer } from "./chatView/ChatSessionContainer";
export { OffersRunContext } from "./codeBlock/CodeBlockBody";
export { followAgents } from "./followAgents";
export * from "./format/amounts";
export * from "./format/durations";
export { transcriptForEngine } from "./forRoomsBelow";
export { findPart } from "./links/scrollToPart";
export { ShownProjectContext } from "./links/textPlace";
export { MarkdownContent } from "./markdown/MarkdownContent";
export { MarkdownTextSegment } from "./markdown/MarkdownTextSegment";
export { getMediaPreviewUrl } from "./media/mediaPreviewUrl";
export * from "./mentions/fileMentionContext";
export { MentionPill } from "./mentions/MentionPill";
export { SelectedFilesPill } from "./mentions/SelectedFilesPill";
export {
  connectTranscript,
  type ImageCarouselProps,
  type TranscriptNeeds,
} from "./needs";
export { CallArguments } from "./permissions/CallArguments";
export { useHasQuestion, useOpenRequests } from "./permissions/permissionStore";
export { restorePermission } from "./permissions/restorePermission";
export { useErrorReportStore } from "./reports/errorReportStore";
export { REVEAL_SKIP_EVENT, useIsRevealing } from "./reveal/streamingRevealTracker";
export { splitRateLimitWait } from "./status/waits";
export { locateSubagentCall } from "./subagents/locateSubagentCall";
export { SubagentTabBanner } from "./subagents/SubagentTabBanner";
export type { EscalationBrief } from "./userMessage/escalationBrief";
export { ChatMessages } from "./views";
