export {
  ChatIdProvider,
  SubagentTabContext,
  SubagentTabContext as ReadOnlyTranscriptContext,
  useChatId,
  useIsActivePane,
} from "./chatContext/chatId";
export {
  useSessionInputSelector,
  useSessionIsGeneratingSelector,
  useSessionMessagesSelector,
  useSessionPermissionModeSelector,
} from "./chatContext/chatSelectors";
export { ChatSessionContainer } from "./chatView/ChatSessionContainer";
export { ChatUI } from "./chatView/ChatUI";
export { ChatMessages } from "./messageList/ChatMessages";
export { connectTranscript, type ImageCarouselProps, type TranscriptNeeds } from "./needs";
export { useErrorReportStore } from "./reports/errorReportStore";
