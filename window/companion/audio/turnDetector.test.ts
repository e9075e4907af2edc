/*
 * Feeds made-up chunks to the detector and checks when the user's turn ends and how they interrupt
 * the companion. `listen` builds a detector with spy callbacks, a fixed partial transcript and a
 * fixed start of speech.
 */
import { expect, it, vi } from "vitest";
import { createCompanionTurnDetector } from "./turnDetector";

vi.mock("../../voice", () => import("../../voice/capture/pcm16"));

/**
 * Eight samples of 8192, so the level is 8192 / 32768 = 0.25, far above the first threshold of
 * 0.01.
 */
const LOUD = btoa("\x00\x20".repeat(8));
const QUIET = btoa("\x01\x00".repeat(8));

function listen(partial: string, speakStartedAt = 0) {
  const calls = { forwardChunk: vi.fn(), forceCommit: vi.fn(), cancelResponse: vi.fn(), speculate: vi.fn() };
  const detector = createCompanionTurnDetector(
    { getAgentSpeakStartedAt: () => speakStartedAt, getLivePartial: () => partial },
    { ...calls, cancelSpeculation() {}, onTurnModeChange() {} },
  );
  const hear = (chunk: string, times: number) => Array(times).fill(chunk).forEach(detector.handleChunk);
  return { ...calls, ...detector, hear };
}

// At 170 ms a chunk, rounded up, budgets of 850, 1400 and 10,000 ms give 5, 9 and 59 chunks.
it.each([
  ["OK.", 5],
  ["open the settings", 9],
  ["open the, umm…", 59],
])("ends the turn after %j with the quiet chunk number %i", (partial, chunks) => {
  const { openUserTurn, hear, forceCommit, speculate } = listen(partial);
  openUserTurn();
  hear(LOUD, 1);
  hear(QUIET, chunks - 1);
  expect(forceCommit).not.toHaveBeenCalled();
  hear(QUIET, 1);
  expect(forceCommit).toHaveBeenCalledOnce();
  expect(speculate).toHaveBeenCalledOnce();
});

it("sends nothing of the microphone while the companion speaks, until the user insists", () => {
  const { hear, cancelResponse, forwardChunk } = listen("", 1);
  hear(LOUD, 3);
  expect(forwardChunk).not.toHaveBeenCalledWith(LOUD);
  hear(LOUD, 1);
  expect(cancelResponse).toHaveBeenCalledOnce();
  // The three loud chunks held back so far arrive together with the fourth.
  expect(forwardChunk.mock.calls.filter(([chunk]) => chunk === LOUD)).toHaveLength(4);
});
