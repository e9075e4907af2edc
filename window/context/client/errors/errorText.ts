import { isRecord } from "../../../../contract";

const json = (value: unknown): string => {
  try {
    return JSON.stringify(value) ?? "";
  } catch {
    return "";
  }
};

/** Returns the message of an error object, in whichever field it is. */
function wordsOf({ message, error }: Record<string, unknown>): string | undefined {
  if (typeof message === "string") return message;
  if (typeof error === "string") return error;
  return isRecord(error) && typeof error.message === "string" ? error.message : undefined;
}

/** Returns an error's text. An object without a message becomes JSON, which may still show the kind of error. */
export function providerErrorText(value: unknown): string {
  if (typeof value === "string") return value;
  return isRecord(value) ? (wordsOf(value) ?? json(value)) : "";
}

/** Like `providerErrorText`, but "" for a nested error without a message, whose JSON could be misleading. */
export function overflowText(value: unknown): string {
  if (!isRecord(value) || !isRecord(value.error)) return providerErrorText(value);
  return wordsOf(value) ?? "";
}
