export {
  ChatIdProvider,
  SubagentTabContext as ReadOnlyTranscriptContext,
  useChatId,
  useIsActivePane,
} from "./chatContext/chatId";
export {
  useSessionIsGeneratingSelector,
  useSessionMessagesSelector,
} from "./chatContext/chatSelectors";
export { ChatSessionContainer } from "./chatView/ChatSessionContainer";
export { OffersRunContext } from "./codeBlock/CodeBlockBody";
export { followAgents } from "./followAgents";
export * from "./format/amounts";
export * from "./format/durations";
export { MarkdownContent } from "./markdown/MarkdownContent";
export { MarkdownTextSegment } from "./markdown/MarkdownTextSegment";
export { getMediaPreviewUrl } from "./media/mediaPreviewUrl";
export * from "./mentions/commitRefs";
export * from "./mentions/fileMentionContext";
export { MentionPill } from "./mentions/MentionPill";
export * from "./mentions/mentionTokens";
export { openPathFromPill } from "./mentions/openPathFromPill";
export * from "./mentions/tokenTexts";
export { ChatMessages } from "./messageList/ChatMessages";
export {
  connectTranscript,
  type ImageCarouselProps,
  type TranscriptNeeds,
} from "./needs";
export { useErrorReportStore } from "./reports/errorReportStore";
export { REVEAL_SKIP_EVENT, useIsRevealing } from "./reveal/streamingRevealTracker";
export { transcriptForEngine } from "./servicesBelow";
export { splitRateLimitWait } from "./status/waits";
export { locateSubagentCall } from "./subagents/locateSubagentCall";
export { SubagentTabBanner } from "./subagents/SubagentTabBanner";
export type { EscalationBrief } from "./userMessage/escalationBrief";
