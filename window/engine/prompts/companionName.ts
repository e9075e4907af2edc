import { COMPANION_NAME_SLOT, companionNameOrDefault, firstValidCompanionName } from "../../../contract";

/** The name that the user gave the assistant, or the default one. */
export async function loadCompanionName(): Promise<string> {
  const facts = await window.profileAPI.getFactsByKey(COMPANION_NAME_SLOT).catch(() => []);
  return companionNameOrDefault(firstValidCompanionName(facts.map(({ value }) => value)));
}
