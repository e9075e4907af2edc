import type { CompanionActionId } from "../../../contract/companionActions";
import { getHostErrorMessage } from "../../core";
import { i18n, type TextKey } from "../../i18n";

type After<Key, Start extends string> = Key extends `${Start}${infer Rest}` ? Rest : never;

export type OutcomeName = After<TextKey, "common:companion.outcomes.">;

/** Returns a text in the given language, by default the user's. The model gets the English one. */
export type Wording = (lng?: "en") => string;

/** A value may itself be a `Wording`. */
export const outcome =
  (name: OutcomeName, values: Record<string, string | number | Wording> = {}): Wording =>
  (lng) => {
    const filled = Object.entries(values).map(([key, value]) => [
      key,
      typeof value === "function" ? value(lng) : value,
    ]);
    return i18n.t(`common:companion.outcomes.${name}`, { ...Object.fromEntries(filled), lng });
  };

export class ActionFailure extends Error {
  constructor(readonly wording: Wording) {
    super(wording("en"));
  }
}

/** Why an action failed, as a text for the user. */
export const shownReason = (error: unknown): string =>
  error instanceof ActionFailure ? error.wording() : getHostErrorMessage(error);

/** The verb that completes "Companion wants to …". */
export const verbOf = (id: CompanionActionId): string =>
  i18n.t(`common:companion.verbs.${id.replace("companion.", "") as After<CompanionActionId, "companion.">}`);
