import { abortSessionWorkflow } from "./abortSessionWorkflow";

/** A turn of this page that was stopped elsewhere ends as if it had been stopped here. */
export const followStops = (): void =>
  void window.hostAPI.onChatStopped(({ chatId, keepBackgroundTasks }) => {
    void abortSessionWorkflow(chatId, { keepBackgroundTasks });
  });
