import { COMPANION_NAME_SLOT, companionNameOrDefault, firstValidCompanionName } from "../../../contract";

let name: Promise<string> | undefined;

/** The name that the user gave the assistant. A new one counts from the next start, so that no chat's prompt changes. */
export function loadCompanionName(): Promise<string> {
  name ??= readCompanionName().then(companionNameOrDefault);
  return name;
}

export function forgetCompanionName(): void {
  name = undefined;
}

async function readCompanionName(): Promise<string | null> {
  try {
    const facts = await window.profileAPI.getFactsByKey(COMPANION_NAME_SLOT);
    return firstValidCompanionName(facts.map(({ value }) => value));
  } catch {
    return null;
  }
}
