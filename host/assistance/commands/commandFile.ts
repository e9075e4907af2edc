import type { SlashCommand } from "../../../contract";

const LONGEST_DESCRIPTION = 120;

/**
 * Reads the file of a slash command. It contains a prompt. Above the prompt, there can be fields such as `description`,
 * between two lines of "---".
 */
export function readCommandFile(name: string, filePath: string, source: string, text: string): SlashCommand {
  const parts = text.match(/^---\r?\n([\s\S]*?)\r?\n---[ \t]*(?:\r?\n|$)([\s\S]*)$/);
  const [head, content] = parts ? parts.slice(1) : ["", text];
  const fields = new Map(
    head.split(/\r?\n/).flatMap((line) => {
      const [, field, value] = line.match(/^([\w-]+):\s*(.*?)\s*$/) ?? [];
      return field ? [[field, value.replace(/^(["'])(.*)\1$/, "$2")] as const] : [];
    }),
  );
  const argumentHint = fields.get("argument-hint");
  return {
    name,
    type: "file",
    source,
    filePath,
    content: content.trim(),
    description: fields.get("description") || firstLine(content),
    ...(argumentHint ? { argumentHint } : {}),
    manualOnly: fields.get("disable-model-invocation") === "true",
  };
}

function firstLine(content: string): string {
  const line = content.split("\n").find((line) => line.trim()) ?? "";
  const words = line.replace(/^#+\s*/, "").trim();
  return words.length > LONGEST_DESCRIPTION ? `${words.slice(0, LONGEST_DESCRIPTION)}…` : words;
}
