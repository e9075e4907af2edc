export { ChatInput } from "./chatInput/ChatInput";
export { composerForContext } from "./servicesBelow";
export { abortSessionWorkflow, type StopOptions } from "./stop/abortSessionWorkflow";
