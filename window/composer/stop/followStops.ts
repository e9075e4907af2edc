import { abortSessionWorkflow } from "./abortSessionWorkflow";

/** Stops a turn of this page when another page or device has stopped the chat. */
export const followStops = (): void =>
  void window.hostAPI.onChatStopped(({ chatId, keepBackgroundTasks }) => {
    void abortSessionWorkflow(chatId, { keepBackgroundTasks });
  });
