/*
 * Hands lazyView one loader per component, with a dynamic import inside, so a module is requested
 * only when its loader runs.
 */
import { lazyView } from "../kit";

export const ChatMessages = lazyView(async () => (await import("./messageList/ChatMessages")).ChatMessages);
export const QuestionDialog = lazyView(
  async () => (await import("./questions/QuestionDialog")).QuestionDialog,
);
export const DagEscalationCard = lazyView(
  async () => (await import("./userMessage/DagEscalationCard")).DagEscalationCard,
);
