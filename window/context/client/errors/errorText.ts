import { isRecord } from "../../../../contract";

const json = (value: unknown): string => {
  try {
    return JSON.stringify(value) ?? "";
  } catch {
    return "";
  }
};

/** What a failure's record says in words, wherever it has them. */
function wordsOf({ message, error }: Record<string, unknown>): string | undefined {
  if (typeof message === "string") return message;
  if (typeof error === "string") return error;
  return isRecord(error) && typeof error.message === "string" ? error.message : undefined;
}

/** The text of a provider's or the host's failure; of a record without words its JSON, which may still tell the kind. */
export function providerErrorText(value: unknown): string {
  if (typeof value === "string") return value;
  return isRecord(value) ? (wordsOf(value) ?? json(value)) : "";
}

/** A nested error without words says nothing of a full context window, whatever else it holds. */
export function overflowText(value: unknown): string {
  if (!isRecord(value) || !isRecord(value.error)) return providerErrorText(value);
  return wordsOf(value) ?? "";
}
