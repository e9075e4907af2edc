import type { ConversationSnapshot, TurnReservation } from "../../../../contract";
import { DesktopSubmissionError } from "./submissionErrors";
import type { AdmissionBridge, ChatTurnReservation } from "./types";

/** Waits for the chat's turn. Throws a `DesktopSubmissionError` if the message is withdrawn meanwhile. */
export async function prepareChatTurnChecked(
  bridge: Pick<AdmissionBridge, "prepareChatTurn">,
  reservation: TurnReservation,
): Promise<ConversationSnapshot> {
  try {
    return await bridge.prepareChatTurn(reservation);
  } catch (error) {
    const text = error instanceof Error ? error.message : String(error);
    const isWithdrawn =
      (error instanceof Error && error.name === "AbortError") || /\bAbortError\b/.test(text);
    if (!isWithdrawn) throw error;
    throw new DesktopSubmissionError(
      `The queued message was withdrawn before it got its turn (${text})`,
      "DESKTOP_SUBMISSION_WITHDRAWN",
      error,
    );
  }
}

/** Reserves a place in the chat's queue at once, while the message is still being prepared. */
export function createChatTurnReservation(
  turn: Omit<TurnReservation, "token"> & Partial<Pick<TurnReservation, "token">>,
  bridge: AdmissionBridge,
): ChatTurnReservation {
  const { chatId, token = crypto.randomUUID() } = turn;
  const snapshot = prepareChatTurnChecked(bridge, { ...turn, token });
  // Prevents a failure from being reported as unhandled. The caller that claims the reservation still receives it.
  snapshot.catch(() => {});
  let state: "pending" | "claimed" | "cancelled" = "pending";

  return {
    token,
    snapshot,
    get isClaimed() {
      return state === "claimed";
    },
    claim: () => {
      if (state !== "pending") {
        const code = `DESKTOP_SUBMISSION_${state === "claimed" ? "ALREADY_CLAIMED" : "CANCELLED"}`;
        throw new DesktopSubmissionError(code, code);
      }
      state = "claimed";
      return { token, snapshot };
    },
    cancelIfUnclaimed: async () => {
      if (state !== "pending") return;
      state = "cancelled";
      await bridge.releaseChatTurn(chatId, token);
    },
  };
}
