import type { ConversationSnapshot, TurnReservation } from "../../../contract";
import { chatPersistence, chatStore } from "../../chat";
import { prepareChatTurnChecked } from "../../context";
import { LogCategory, logger } from "../../core";

/** Waits until the chat's earlier turns are over, and takes over its history as the host has it then. */
export async function admitTurn(
  reservation: TurnReservation,
  admitted: Promise<ConversationSnapshot> = prepareChatTurnChecked(window.hostAPI, reservation),
): Promise<void> {
  const { chatId, cwd } = reservation;
  const snapshot = await admitted;
  chatStore.getState().acceptConversationSnapshot(chatId, snapshot);
  try {
    await chatPersistence.adoptMaterializedChatForPath(cwd, chatId);
  } catch (error) {
    logger.warn(LogCategory.CHAT, "Could not promote chat {} after admission: {}", chatId, String(error));
  }
}
