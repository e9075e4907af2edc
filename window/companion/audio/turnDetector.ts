/*
 * Compares the loudness of each microphone chunk with a running noise floor to decide whether the
 * user or the companion has the turn. `handleChunk` measures the chunk, keeps it in a short ring
 * and passes it to the function for the current owner. In the companion's turn, silence goes out
 * until enough loud chunks in a row take the turn; in the user's turn, real audio goes out until a
 * pause uses up its budget. Turn changes go through `giveTurn`, which resets the counters they
 * share.
 */
import { decodePcm16 } from "../../voice";

const msToAudioChunks = (ms: number) => Math.ceil(ms / 170);
const BARGE_IN_CHUNKS = 4;
const SPECULATE_AFTER_CHUNKS = 4;
/**
 * Two chunks more than an interruption needs, so that the quiet start of the first word is sent
 * too.
 */
const PRE_ROLL_CHUNKS = BARGE_IN_CHUNKS + 2;
/** The echo canceller needs this time to adapt to the companion's voice. */
const GRACE_MS = 800;
const FIRST_FLOOR = 0.004;

const SHORT_ANSWER_PATTERN =
  /^(?:yes|yeah|yep|yup|no|nope|nah|sure|ok|okay|sounds (?:good|great)|that works|that'?s right|correct|exactly|perfect|got it|go ahead|(?:let'?s )?do it)[.!,\s]*$/;
/**
 * Bound only to the end of the text, unlike the short answers, which must match as a whole: "open
 * the, umm…" counts as unfinished.
 */
const TRAILING_FILLER_PATTERN =
  /(?:^|\s)(?:u+m+|u+h+|e+r+m?|h+m+|ah|well|like|so|and|but|or|because|cause|actually|maybe|let me (?:see|think)|let'?s see|(?:hold|hang) on|(?:one|just a|give me a) sec(?:ond)?|give me a minute|wait)[.,!?…\s]*$/;

type Owner = "user" | "agent";

export interface TurnEnvironment {
  /** when the companion started to speak; 0 while it's silent */
  getAgentSpeakStartedAt(): number;
  getLivePartial(): string;
}

export interface TurnCallbacks {
  forwardChunk(chunk: string): void;
  forceCommit(): void;
  cancelResponse(): void;
  speculate(): void;
  cancelSpeculation(): void;
  onTurnModeChange(owner: "user" | "agent"): void;
}

/**
 * The first floor of 0.004 gives 0.01. Below a floor of 0.0032, the minimum of 0.008 applies.
 */
const thresholdOver = (floor: number) => Math.max(0.008, 2.5 * floor);

/** How long the user may pause before their turn ends: long after "um", short after "yes". */
function silenceBudget(partial: string): number {
  const words = partial.trim().toLowerCase();
  return msToAudioChunks(
    TRAILING_FILLER_PATTERN.test(words) ? 10_000 : SHORT_ANSWER_PATTERN.test(words) ? 850 : 1400,
  );
}

/** Decides after each chunk from the microphone whose turn it is. */
export function createCompanionTurnDetector(environment: TurnEnvironment, callbacks: TurnCallbacks) {
  let owner: Owner = "agent";
  // The owner at the last chunk. `giveTurn` leaves it alone, so that `handleChunk` can notice a
  // turn that was opened between two chunks.
  let previousOwner: Owner = "agent";
  let loudCount = 0;
  let silentCount = 0;
  let isSpeechHeard = false;
  let userFloor = FIRST_FLOOR;
  let agentFloor = FIRST_FLOOR;
  let ring: { chunk: string; level: number }[] = [];
  let silence: string | undefined;

  function giveTurn(to: Owner): void {
    if (owner !== to) callbacks.onTurnModeChange(to);
    owner = to;
    loudCount = silentCount = 0;
    isSpeechHeard = false;
    userFloor = FIRST_FLOOR;
  }

  /** Sends the last chunks too, because the user started to speak before they had the turn. */
  function forwardRing(): void {
    isSpeechHeard = true;
    for (const { chunk } of ring.splice(0)) callbacks.forwardChunk(chunk);
  }

  function whileAgentHasTurn(level: number, bytes: number): void {
    const since = environment.getAgentSpeakStartedAt();
    // Chunks that don't count as loud, including the echo in the grace period, train the floor.
    // One at level 0.1 lifts it from 0.004 to 0.0136, and the threshold to 0.034.
    if (since && Date.now() - since >= GRACE_MS && level > thresholdOver(agentFloor)) loudCount++;
    else {
      loudCount = 0;
      agentFloor = 0.9 * agentFloor + 0.1 * level;
    }
    silence ??= btoa("\0".repeat(bytes));
    if (loudCount < BARGE_IN_CHUNKS) return callbacks.forwardChunk(silence);
    // Must come before `forwardRing`, because it clears `isSpeechHeard`, which `forwardRing` sets.
    giveTurn("user");
    callbacks.cancelResponse();
    forwardRing();
  }

  function whileUserHasTurn(level: number): void {
    if (level > thresholdOver(userFloor)) {
      if (silentCount >= SPECULATE_AFTER_CHUNKS) callbacks.cancelSpeculation();
      isSpeechHeard = true;
      // The floor adapts only until speech is heard, and its cap of 0.02 keeps the threshold at
      // 0.05 or less. Silence before the first word never ends the turn.
      silentCount = 0;
    } else if (!isSpeechHeard) userFloor = Math.min(0.02, 0.95 * userFloor + 0.05 * level);
    else {
      // Equality makes this happen once per pause. The shortest budget is 5 chunks, so speculation
      // starts before the turn ends.
      if (++silentCount === SPECULATE_AFTER_CHUNKS) callbacks.speculate();
      if (silentCount < silenceBudget(environment.getLivePartial())) return;
      giveTurn("agent");
      callbacks.forceCommit();
    }
  }

  return {
    openUserTurn: () => giveTurn("user"),
    closeUserTurn: () => giveTurn("agent"),
    /** Ends the user's turn and sends what they have said so far. */
    breakOff(): void {
      // Read first, because `giveTurn` changes both values.
      const wasSpeaking = owner === "user" && isSpeechHeard;
      giveTurn("agent");
      if (wasSpeaking) callbacks.forceCommit();
    },
    handleChunk(chunk: string): void {
      if (!chunk) return;
      const samples = decodePcm16(chunk);
      const level =
        Math.sqrt(samples.reduce((sum, sample) => sum + sample * sample, 0) / (samples.length || 1)) / 32_768;
      // The first chunk after the user was given the turn. If they were already speaking, the held
      // chunks go out before this one; otherwise they are dropped.
      if (owner === "user" && previousOwner !== "user") {
        if (ring.some((held) => held.level > thresholdOver(userFloor))) forwardRing();
        ring = [];
      }
      previousOwner = owner;
      ring = [...ring, { chunk, level }].slice(-PRE_ROLL_CHUNKS);
      if (owner === "agent") return whileAgentHasTurn(level, samples.byteLength);
      callbacks.forwardChunk(chunk);
      whileUserHasTurn(level);
    },
  };
}
