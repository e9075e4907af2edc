import type { ConversationSnapshot, TurnReservation } from "../../../../contract";

/** The part of the host that admits turns. */
export interface AdmissionBridge {
  prepareChatTurn(reservation: TurnReservation): Promise<ConversationSnapshot>;
  releaseChatTurn(chatId: string, token: string): Promise<void>;
}

/** A place in the chat's queue, taken the moment the user sends. */
export interface ChatTurnReservation {
  /** names the turn towards the host, and the message while it waits */
  token: string;
  readonly isClaimed: boolean;
  /** the chat's history at the moment when the turn may begin */
  snapshot: Promise<ConversationSnapshot>;
  /** for whoever runs the turn; call it before the first wait, or the reservation may be given back */
  claim(): { token: string; snapshot: Promise<ConversationSnapshot> };
  cancelIfUnclaimed(): Promise<void>;
}
