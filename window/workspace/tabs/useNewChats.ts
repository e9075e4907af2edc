import { type AddChatOptions, useTabActions } from "../../chat";
import { useMainModelPresetOrDefault } from "../../models";

/** Starts chats in this pane with the user's current model. */
export function useNewChats(paneId: string) {
  const { handleAddChat } = useTabActions();
  const { mainModelPreset } = useMainModelPresetOrDefault();
  return (options: AddChatOptions): Promise<string | undefined> =>
    handleAddChat({ background: false, paneId, mainModelPreset, ...options });
}
