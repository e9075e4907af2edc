import { isRecord } from "../records";

/** What a command has printed, in one text. Returns undefined if the result isn't that of a command. */
export function printedText(result: unknown): string | undefined {
  if (!isRecord(result) || typeof result.stdout !== "string") return undefined;
  const { stdout, stderr } = result;
  return [stdout, stderr].filter(Boolean).join(stdout.endsWith("\n") ? "" : "\n");
}
