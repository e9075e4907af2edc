import { type AddChatOptions, useTabActions } from "../../chat";
import { getActiveMainPreset } from "../../core";

/** Starts chats in one pane, with the model that new chats begin with. */
export function useNewChats(paneId: string) {
  const { handleAddChat } = useTabActions();
  return (options: AddChatOptions): Promise<string | undefined> =>
    handleAddChat({ background: false, paneId, mainModelPreset: getActiveMainPreset(), ...options });
}
