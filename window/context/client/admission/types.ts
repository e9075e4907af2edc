import type { ConversationSnapshot, TurnReservation } from "../../../../contract";

/** The host's functions that let a turn begin, or give up its place in the queue. */
export interface AdmissionBridge {
  prepareChatTurn(reservation: TurnReservation): Promise<ConversationSnapshot>;
  releaseChatTurn(chatId: string, token: string): Promise<void>;
}

/** A place in the chat's queue, reserved as soon as the user sends a message. */
export interface ChatTurnReservation {
  /** identifies the turn to the host, and the message while it waits */
  token: string;
  readonly isClaimed: boolean;
  /** the chat's history at the time when the turn may begin */
  snapshot: Promise<ConversationSnapshot>;
  /** marks the reservation as used; call it before the first `await`, or the reservation may be cancelled */
  claim(): { token: string; snapshot: Promise<ConversationSnapshot> };
  cancelIfUnclaimed(): Promise<void>;
}
