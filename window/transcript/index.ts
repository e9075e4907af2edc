/**
 * Draws a chat from its stored messages, and keeps no copy of them. `messageList/` creates rows only for groups
 * of messages that come near the view, and remembers their heights, so a chat with thousands of messages opens
 * quickly. Other groups only contain the text, for the browser's search. `createListScroll.ts` keeps the list at
 * its end while a reply grows, and opens it where the user left it.
 *
 * A reply is read as one markdown document, even with tool calls between its texts: they share footnotes and
 * link targets (`markdown/definitions.ts`). A growing text is cut into pieces that can be parsed alone
 * (`markdown/splitMarkdown.ts`), and only the last piece is parsed again with each word. The list and the
 * markdown parser are loaded when a chat first has a message (`views.ts`).
 *
 * Permission requests are stored once for each chat (`permissions/permissionStore.ts`), and all views share
 * them. Each request shows everything that it would allow (`permissions/WholeAct.tsx`). It takes the focus
 * only while it's fully visible and the user is idle (`answering/useAnswerFocus.tsx`).
 *
 * Text from a model is never trusted: HTML in it stays text, except for `<br>`. Only for a shown file,
 * `markdown/drawHtml.ts` draws some elements. What a link may open depends on where its text belongs
 * (`links/classifyMarkdownLink.ts`, `links/textPlace.ts`). Diagrams are drawn in a worker, and cleaned before
 * they are shown or stored.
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
export { transcriptForChat, transcriptForContext, transcriptForEngine } from "./forRoomsBelow";
export { findPart } from "./links/scrollToPart";
export { ShownProjectContext } from "./links/textPlace";
export { blockFinder } from "./markdown/blockPlaces";
export { definitionsIn } from "./markdown/definitions";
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
export { chatsThatShow } from "./permissions/chatsThatShow";
export { useAsksConsent, useHasQuestion, useOpenRequests } from "./permissions/permissionStore";
export { restorePermission } from "./permissions/restorePermission";
export { useErrorReportStore } from "./reports/errorReportStore";
export { REVEAL_SKIP_EVENT, useIsRevealing } from "./reveal/streamingRevealTracker";
export { splitRateLimitWait } from "./status/waits";
export { locateSubagentCall } from "./subagents/locateSubagentCall";
export { SubagentTabBanner } from "./subagents/SubagentTabBanner";
export type { EscalationBrief } from "./userMessage/escalationBrief";
export { ChatMessages } from "./views";
