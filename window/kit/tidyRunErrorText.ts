import { ROUTINE_FAILURE_MESSAGES } from "../../contract";

/** Turns an error into the text that is shown for a failed run of a routine. */
export function tidyRunErrorText(error: unknown): string {
  const text = (error instanceof Error ? error.message : String(error ?? ""))
    .trim()
    .replace(/^(?:Error invoking remote method '[^']*':\s*)?(?:error:\s*)?/i, "");
  if (!text) return ROUTINE_FAILURE_MESSAGES.noDetails;
  const sentence = text[0].toUpperCase() + text.slice(1);
  return /[.!?]$/.test(sentence) ? sentence : `${sentence}.`;
}
