import { type AddChatOptions, useTabActions } from "../../chat";
import { useMainModelPresetOrDefault } from "../../models";

/** Starts chats in one pane, with the model that the user works with. */
export function useNewChats(paneId: string) {
  const { handleAddChat } = useTabActions();
  const { mainModelPreset } = useMainModelPresetOrDefault();
  return (options: AddChatOptions): Promise<string | undefined> =>
    handleAddChat({ background: false, paneId, mainModelPreset, ...options });
}
