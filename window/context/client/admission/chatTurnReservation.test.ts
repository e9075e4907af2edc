/*
 * Checks that a reservation ends either claimed or cancelled, and that the host is asked to
 * release the turn only in the second case. It also checks which failures count as a withdrawn
 * message. The tests get their reservation from `reserve`, whose release function records its
 * calls.
 */
import { expect, it, vi } from "vitest";
import type { ConversationSnapshot } from "../../../../contract";
import { createChatTurnReservation } from "./chatTurnReservation";
import { isDesktopSubmissionCancelled } from "./submissionErrors";

const turn = { chatId: "c", cwd: "/p", prompt: "Hi" };
const snapshot: ConversationSnapshot = { messages: [], activeBranchPath: [], revision: 1 };
const reserve = (prepareChatTurn = async () => snapshot) => {
  const releaseChatTurn = vi.fn(async () => {});
  return {
    releaseChatTurn,
    reservation: createChatTurnReservation(turn, { prepareChatTurn, releaseChatTurn }),
  };
};

it("belongs to the turn that claims it", async () => {
  const { reservation, releaseChatTurn } = reserve();
  expect(await reservation.claim().snapshot).toBe(snapshot);
  await reservation.cancelIfUnclaimed();
  expect(releaseChatTurn).not.toHaveBeenCalled();
  expect(() => reservation.claim()).toThrow("DESKTOP_SUBMISSION_ALREADY_CLAIMED");
});

it("is given back once when nobody claims it", async () => {
  const { reservation, releaseChatTurn } = reserve();
  const giving = reservation.cancelIfUnclaimed();
  // The cancelled state is set before the host is called, so a claim fails even though `giving`
  // hasn't been awaited.
  expect(() => reservation.claim()).toThrow("DESKTOP_SUBMISSION_CANCELLED");
  await Promise.all([giving, reservation.cancelIfUnclaimed()]);
  expect(releaseChatTurn.mock.calls).toEqual([["c", reservation.token]]);
});

// The second error has the plain name "Error" and is recognised by the word in its text; "Aborted"
// alone doesn't match.
it.each([
  [new DOMException("gone", "AbortError"), true],
  [new Error("Error invoking remote method 'x': AbortError: taken back"), true],
  [new Error("Aborted"), false],
])("tells a message that was taken back from a fault: %s", async (failure, isCancelled) => {
  const { reservation } = reserve(() => Promise.reject(failure));
  const error = await reservation.claim().snapshot.catch((error) => error);
  expect(isDesktopSubmissionCancelled(error)).toBe(isCancelled);
  // A withdrawal wraps the failure, while a fault arrives as the same object.
  expect(isCancelled ? error.originalError : error).toBe(failure);
});
