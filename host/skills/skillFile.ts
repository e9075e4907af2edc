import type { Stats } from "node:fs";
import { readdir, readFile, stat } from "node:fs/promises";
import { join } from "node:path";
import { hostText, isRecord, type Skill } from "../../contract";

export const SKILL_FILE = "SKILL.md";
export const LARGEST_SKILL_FILE = 1_000_000;
const MOST_LISTED_FILES = 200;
/**
 * The descriptions of skills are a part of every request to the model. If one is longer than this, the user sees a
 * warning.
 */
export const USUAL_DESCRIPTION = 1024;
const LONGEST_DESCRIPTION = 4096;
/**
 * A skill file begins with a head: some lines of YAML between two `---` lines. A longer head than this isn't read,
 * since the time for parsing can grow with the square of its length.
 */
const LONGEST_HEAD = 16_000;

type SkillHead = Omit<Skill, "scope" | "source" | "enabled" | "shadowedBy" | "baseDir" | "filePath">;

const FENCES = /^\uFEFF?---[ \t]*\r?\n(?:([\s\S]*?)\r?\n)??---[ \t]*(?:\r?\n|$)/;
const PLAIN_LINE = /^([a-z][\w-]*): +([a-z0-9][^:#\r]*)\r?$/i;

/** Parses a skill file's YAML head. Every value stays a text. Otherwise version 1.10 would become the number 1.1. */
async function parseHead(head: string): Promise<unknown> {
  // Most heads are a few plain lines, which need no YAML library.
  const lines = head.split("\n").map((line) => PLAIN_LINE.exec(line));
  const plain = Object.fromEntries(lines.flatMap((line) => (line ? [[line[1], line[2].trim()]] : [])));
  if (Object.keys(plain).length === lines.length) return plain;
  const { parse } = (await import("yaml")).default;
  const read = (text: string): unknown => parse(text, { schema: "failsafe", logLevel: "error" });
  try {
    return read(head);
  } catch {
    return readFieldByField(head, read);
  }
}

/**
 * If one of these fields isn't valid YAML and its meaning isn't clear either, the skill is refused. Any other field
 * that isn't valid YAML is left out.
 */
const NEEDED = /^(name|description|disable-model-invocation):/;

/** Reads each field separately, since many heads aren't valid YAML as a whole. */
function readFieldByField(head: string, read: (text: string) => unknown): unknown {
  const fields = head.split(/^(?=[\w-]+:)/m).map((field) => {
    try {
      return read(field);
    } catch (error) {
      const [, name] = NEEDED.exec(field) ?? [];
      if (!name) return {};
      // A text such as "[Beta] Draws charts" isn't valid YAML. Its meaning is still clear unless it contains a colon.
      const written = field
        .slice(name.length + 1)
        .replace(/\s+/g, " ")
        .trim();
      if (name !== "disable-model-invocation" && !/:( |$)/.test(written)) return { [name]: written };
      const reason = /^[^"'|>]*: .*: /.test(field.split("\n")[0])
        ? hostText("skillFieldHasColon", { field: name })
        : (error as Error).message.split("\n")[0].replace(/:$/, "");
      throw new Error(hostText("skillHeadBroken", { reason }));
    }
  });
  return Object.assign({}, ...fields.filter(isRecord));
}

const text = (value: unknown) => (typeof value === "string" && value.trim() ? value.trim() : undefined);

/** The names of tools from a list, or from a text such as `Read, Bash(npx playwright trace:*)`. */
const toolsOf = (value: unknown): string[] | undefined =>
  Array.isArray(value)
    ? value.flatMap((one) => text(one) ?? [])
    : (text(value)?.match(/(?:[^\s,()]|\([^)]*\)?)+/g) ?? undefined);

interface SkillText {
  head: SkillHead;
  body: string;
  /** the line of the file in which the body begins, counted from 1 */
  bodyLine: number;
}

export async function parseSkillFile(content: string): Promise<SkillText> {
  const fences = FENCES.exec(content);
  if (!fences) throw new Error(hostText("skillHeadMissing"));
  const head = fences[1] ?? "";
  if (head.length > LONGEST_HEAD) throw new Error(hostText("skillHeadTooLong", { most: LONGEST_HEAD }));
  const fields = await parseHead(head);
  if (!isRecord(fields)) throw new Error(hostText("skillHeadEmpty"));
  const [name, description] = [text(fields.name), text(fields.description)];
  if (!name) throw new Error(hostText("skillFieldMissing", { field: "name" }));
  if (name.length > 64) throw new Error(hostText("skillFieldTooLong", { field: "name", most: 64 }));
  if (!/^[a-z0-9-]+$/.test(name)) throw new Error(hostText("skillNameOdd"));
  if (!description) throw new Error(hostText("skillFieldMissing", { field: "description" }));
  if (description.length > LONGEST_DESCRIPTION)
    throw new Error(hostText("skillFieldTooLong", { field: "description", most: LONGEST_DESCRIPTION }));
  const metadata = isRecord(fields.metadata)
    ? (Object.fromEntries(Object.entries(fields.metadata).filter(([, value]) => text(value))) as Record<
        string,
        string
      >)
    : undefined;
  const body = content.slice(fences[0].length).trimStart();
  return {
    head: {
      name,
      description,
      version: text(fields.version) ?? metadata?.version,
      compatibility: text(fields.compatibility),
      license: text(fields.license),
      allowedTools: toolsOf(fields["allowed-tools"]),
      disableModelInvocation: text(fields["disable-model-invocation"])?.toLowerCase() === "true" || undefined,
      metadata,
    },
    body: body.trimEnd(),
    bodyLine: content.slice(0, content.length - body.length).split("\n").length,
  };
}

/**
 * Throws if this isn't a normal file. In a cloned project, SKILL.md could be a link to a device such as /dev/zero, and
 * reading it would never end.
 */
export function checkSkillFile(found: Stats): void {
  if (!found.isFile() || found.size > LARGEST_SKILL_FILE) throw new Error(hostText("skillFileOdd"));
}

export async function readSkillFile(path: string): ReturnType<typeof parseSkillFile> {
  checkSkillFile(await stat(path));
  return parseSkillFile(await readFile(path, "utf8"));
}

/** Lists the files in a skill's folder, except SKILL.md. Files in subfolders come last. */
export async function bundledFiles(baseDir: string): Promise<string[]> {
  const files: string[] = [];
  const folders = [""];
  for (const folder of folders) {
    if (files.length >= MOST_LISTED_FILES) break;
    for (const entry of await readdir(join(baseDir, folder), { withFileTypes: true }).catch(() => [])) {
      const path = join(folder, entry.name);
      if (entry.name.startsWith(".") || entry.name === "node_modules" || path === SKILL_FILE) continue;
      (entry.isDirectory() ? folders : files).push(path);
    }
  }
  return files.slice(0, MOST_LISTED_FILES);
}
