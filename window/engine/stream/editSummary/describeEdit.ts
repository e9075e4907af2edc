/*
 * Builds a prompt from excerpts of both texts, sends it to the session's helper model and reads a
 * JSON object from the answer. A missing model, an error, a slow reply or an unusable answer all
 * lead to the plain description, so callers need no error handling of their own.
 */
import type { ProviderMessage } from "../../../../contract";
import { getHelperModel } from "../../../context";
import { i18n } from "../../../i18n";
import { askHelperModel } from "../../agents/askHelperModel";
import { extractOldNewSnippets } from "./excerpts";

export interface EditToDescribe {
  toolName: string;
  filepath: string;
  oldContent: string;
  newContent: string;
  /**
   * The action is also the last part of the translation key in plainDescription, so a new action
   * needs a text there too.
   */
  action: "create" | "overwrite" | "edit";
  projectPath: string;
  sessionId: string;
}

export interface EditDescription {
  /** a short phrase that says what the edit does */
  what: string;
  /** a sentence that gives the reason, or "" */
  why: string;
}

const MOST_LINES = 100;
const PATIENCE_MS = 5000;

const baseName = (path: string): string => path.split(/[\\/]/).at(-1) ?? path;

/** Asks the helper model what an edit does and why. If it fails, the description only names the file. */
export async function describeEdit(edit: EditToDescribe): Promise<EditDescription> {
  const modelPreset = getHelperModel(edit.sessionId);
  if (!modelPreset) return plainDescription(edit);
  let timer: ReturnType<typeof setTimeout> | undefined;
  // Resolves with an empty answer after five seconds. readAnswer finds no object in it, which
  // leads to the plain description.
  const patience = new Promise<string>((resolve) => {
    timer = setTimeout(resolve, PATIENCE_MS, "");
  });
  try {
    // Losing the race doesn't cancel the request to the model. Its late answer is just ignored.
    const answer = await Promise.race([askHelperModel(modelPreset, buildMessages(edit), edit), patience]);
    return readAnswer(answer) ?? plainDescription(edit);
  } catch {
    return plainDescription(edit);
  } finally {
    // Without this, the timer would run on for the rest of the five seconds after a quick answer.
    clearTimeout(timer);
  }
}

export const plainDescription = ({ filepath, action }: EditToDescribe): EditDescription => ({
  what: i18n.t(`chat:fileEdit.plain.${action}`, { name: baseName(filepath) }),
  why: "",
});

function buildMessages({
  toolName,
  filepath,
  oldContent,
  newContent,
  action,
}: EditToDescribe): ProviderMessage[] {
  const { oldSnippet, newSnippet } = extractOldNewSnippets(oldContent, newContent, MOST_LINES);
  const fenced = (text: string) => `\`\`\`\n${text}\n\`\`\``;
  return [
    {
      role: "system",
      content: [
        "You are a coding assistant. You receive a change of a file as its old and its new content.",
        'Give a very brief "what" (one short phrase that describes the change) and "why" (one short sentence on its reason).',
        'Reply with only a JSON object with the keys "what" and "why": no markdown, and no text outside the object.',
      ].join("\n"),
    },
    {
      role: "user",
      content: [
        `Tool: ${toolName}. File: ${baseName(filepath)}. Action: ${action}.`,
        `OLD content (excerpt):\n${fenced(oldSnippet)}`,
        `NEW content (excerpt):\n${fenced(newSnippet)}`,
        'Reply with JSON only, with the keys "what" and "why".',
      ].join("\n\n"),
    },
  ];
}

function readAnswer(answer: string): EditDescription | undefined {
  // Cuts away anything around the object, so 'Sure: {"what":"a","why":"b"}.' still works. If the
  // cut text isn't valid JSON, the parse error is caught in describeEdit.
  const json = answer.slice(answer.indexOf("{"), answer.lastIndexOf("}") + 1);
  if (!json) return undefined;
  const { what, why } = JSON.parse(json);
  return typeof what === "string" && typeof why === "string"
    ? { what: what.trim(), why: why.trim() }
    : undefined;
}
