/*
 * Turns facts stored by slot into one record for the greeting and the project's copy. The facts
 * come either from slots that are already filled or from the profile, and both routes end in
 * `gather`, which keeps confirmed and unconfirmed facts apart.
 */
import {
  COMPANION_NAME_SLOT,
  type FilledSlots,
  type FocusFacts,
  normalizeCompanionName,
  ONBOARDING_SLOTS,
  type OnboardingFacts,
  OUTCOME_SLOT,
  SPECIFICS_SLOT,
} from "../../../contract";
import { isEmpty, textsOf } from "./storedCopies";

type Entry = [slot: string, fact: FilledSlots[string]];

const OWN_FIELDS: Partial<Record<string, "outcome" | "context" | "tempo">> = {
  [OUTCOME_SLOT]: "outcome",
  "current_focus.context": "context",
  "work_style.tempo": "tempo",
};

/**
 * A function, because `gather` writes into the objects and needs two separate ones.
 */
const noFacts = (): FocusFacts => ({ outcome: null, context: null, tempo: null, specifics: {}, slots: {} });

/** A slot is something to learn about the user. If it has several facts, the first one counts. */
function gather(entries: Entry[]): OnboardingFacts {
  const [confirmed, unconfirmed]: OnboardingFacts[] = [noFacts(), noFacts()];
  // Runs backwards so that the first fact is written last and overwrites the others. One without
  // usable text is skipped and leaves a later fact in place.
  for (const [slot, { value, userConfirmed }] of entries.toReversed()) {
    const facts = userConfirmed ? confirmed : unconfirmed;
    const text = ["string", "number", "boolean"].includes(typeof value) ? String(value) : "";
    const field = OWN_FIELDS[slot];
    // Replaces the specifics as a whole. Plain text such as "blue" becomes `{ details: "blue" }`.
    if (slot === SPECIFICS_SLOT) facts.specifics = textsOf(text ? { details: text } : value);
    else if (!text.trim()) continue;
    else if (slot === COMPANION_NAME_SLOT)
      confirmed.companionName = normalizeCompanionName(text) ?? confirmed.companionName;
    else if (field) facts[field] = text;
    else if (/^(current_focus|work_style)\./.test(slot))
      facts.slots[slot.slice(slot.indexOf(".") + 1)] = text;
  }
  return isEmpty(unconfirmed) ? confirmed : { ...confirmed, unconfirmed };
}

export const buildOnboardingFactsFromSlots = (filledSlots: FilledSlots) =>
  gather(Object.entries(filledSlots));

export async function readOnboardingFacts(): Promise<OnboardingFacts> {
  // A slot that can't be read counts as empty, so the others still arrive.
  const found = await Promise.all(
    Object.keys(ONBOARDING_SLOTS).map((slot) => window.profileAPI.getFactsByKey(slot).catch(() => [])),
  );
  return gather(found.flat().map((fact) => [fact.key, fact]));
}
