/*
 * Keeps a copy of the onboarding facts for each project in browser storage and deletes these
 * copies when the host forgets the user. What is loaded passes through `normalize`, since stored
 * data can have any shape. Forgetting works in two ways: an event while the window is open, and a
 * marker compared at the start for what happened before.
 */
import { FORGOTTEN_AT, type FocusFacts, isRecord, type OnboardingFacts } from "../../../contract";
import { appStorage, getProjectStorageItem, PROJECT_STORAGE_PREFIX, setProjectStorageItem } from "../../core";
import { forgetCompanionName } from "../../engine";
import { useCompanionSessionStore } from "../session/sessionStore";

const KEY = "onboarding_facts_v1";

const textOrNull = (value: unknown) => (typeof value === "string" ? value : null);
export const textsOf = (record: unknown): Record<string, string> =>
  Object.fromEntries(
    Object.entries(isRecord(record) ? record : {}).flatMap(([name, value]) =>
      value && typeof value === "string" ? [[name, value]] : [],
    ),
  );

export const isEmpty = ({ outcome, context, tempo, specifics, slots }: FocusFacts): boolean =>
  !(outcome || context || tempo) && Object.keys({ ...specifics, ...slots }).length === 0;

/**
 * Rebuilds the record from known fields, dropping values of the wrong type. Returns undefined if
 * nothing remains.
 */
function normalize(stored: unknown): FocusFacts | undefined {
  if (!isRecord(stored)) return undefined;
  const facts = {
    outcome: textOrNull(stored.outcome),
    context: textOrNull(stored.context),
    tempo: textOrNull(stored.tempo),
    specifics: textsOf(stored.specifics),
    slots: textsOf(stored.slots),
  };
  return isEmpty(facts) ? undefined : facts;
}

export function loadProjectOnboardingFacts(projectPath: string): OnboardingFacts | null {
  const stored = getProjectStorageItem<{ unconfirmed?: unknown }>(projectPath, KEY);
  const confirmed = normalize(stored);
  // Without a confirmed fact the result is null, even if unconfirmed ones are stored.
  return confirmed ? { ...confirmed, unconfirmed: normalize(stored?.unconfirmed) } : null;
}

export function saveProjectOnboardingFacts(projectPath: string, facts: OnboardingFacts): void {
  if (projectPath && !isEmpty(facts)) setProjectStorageItem(projectPath, KEY, facts);
}

function removeCopies(): void {
  // `Object.keys` returns a fixed list, so removing entries doesn't disturb the loop.
  for (const key of Object.keys(localStorage))
    if (key.startsWith(PROJECT_STORAGE_PREFIX) && key.endsWith(`:${KEY}`)) localStorage.removeItem(key);
}

/** Deletes this browser's copies if the host has forgotten the user while no window was open here. */
async function catchUp(): Promise<void> {
  const forgottenAt = await window.storeAPI.get(FORGOTTEN_AT);
  if (!forgottenAt || forgottenAt === appStorage.getItem(FORGOTTEN_AT)) return;
  removeCopies();
  // Set last, so that a failed removal is tried again at the next start.
  appStorage.setItem(FORGOTTEN_AT, forgottenAt);
}

/** Deletes the window's copies when the host forgets the user. Otherwise they would be sent to a model again. */
export function followForgetting(): void {
  catchUp().catch(() => {});
  window.profileAPI.onForgotten(() => {
    // Doesn't wait for the host's answer. `catchUp` then records the marker, so that the next
    // start doesn't delete copies saved since.
    removeCopies();
    catchUp().catch(() => {});
    useCompanionSessionStore.setState({ messages: [] });
    forgetCompanionName();
  });
}
