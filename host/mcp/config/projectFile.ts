import { readFile, stat } from "node:fs/promises";
import { join } from "node:path";
import type { Node } from "jsonc-parser";
import { hostText, isRecord } from "../../../contract";
import { staysInside } from "../../disk/followLinks";
import { writeProjectFile } from "../../disk/writeFile";
import { ignoreMissing } from "../../storage/ignoreMissing";

const LARGEST_FILE = 1_000_000;

export const projectFileOf = (project: string): string => join(project, ".mcp.json");

async function readText(project: string): Promise<string> {
  const path = projectFileOf(project);
  // A cloned project could contain a link here that leads to one of the user's own files.
  if (!(await staysInside(path, project))) throw new Error(hostText("mcpFileLeadsOut", { path }));
  const found = await stat(path).catch(ignoreMissing);
  if (!found) return "";
  if (!found.isFile() || found.size > LARGEST_FILE) throw new Error(hostText("mcpFileOdd", { path }));
  return (await readFile(path, "utf8")).replace(/^\uFEFF/, "");
}

async function serversIn(text: string, path: string): Promise<Record<string, unknown>> {
  if (!text.trim()) return {};
  const { parse, printParseErrorCode } = await import("jsonc-parser");
  const errors: { error: number; offset: number; length: number }[] = [];
  const whole: unknown = parse(text, errors, { allowTrailingComma: true });
  if (errors.length) {
    const line = text.slice(0, errors[0].offset).split("\n").length;
    // such as "comma expected"
    const fault = printParseErrorCode(errors[0].error)
      .replace(/\B[A-Z]/g, " $&")
      .toLowerCase();
    throw new Error(hostText("mcpFileBroken", { path, fault, line }));
  }
  const { mcpServers, servers = {}, ...others } = isRecord(whole) ? whole : { mcpServers: null };
  // Some READMEs show servers outside of `mcpServers` and `servers`. A file with only such servers is refused, since it
  // would seem empty.
  const isElsewhere = !Object.keys(servers ?? {}).length && Object.values(others).some(isRecord);
  const named = mcpServers === undefined && !isElsewhere ? {} : mcpServers;
  if (!isRecord(named)) throw new Error(hostText("mcpFileNoServers", { path }));
  return { ...(isRecord(servers) && servers), ...named };
}

/**
 * Reads a project's .mcp.json, in which the project lists its MCP servers. The keys of the result are the
 * names of the servers. Throws if the file is broken.
 */
export async function readProjectFile(project: string): Promise<Record<string, unknown>> {
  return serversIn(await readText(project), projectFileOf(project));
}

/**
 * Writes the entry of one server, or removes it if `entry` is undefined. Comments and everything else in the file are
 * kept. A broken file is never overwritten.
 */
export async function writeProjectEntry(project: string, name: string, entry: unknown): Promise<void> {
  const path = projectFileOf(project);
  const text = await readText(project);
  await serversIn(text, path);
  const { applyEdits, createScanner, findNodeAtLocation, modify, parseTree } = await import("jsonc-parser");
  const indent = /^[ \t]+/m.exec(text)?.[0] ?? "  ";
  const formattingOptions = {
    insertSpaces: indent[0] === " ",
    tabSize: indent[0] === " " ? indent.length : 2,
  };
  // Some editors call the list "servers". An entry goes into that list if it's already in there, or if the file has no
  // `mcpServers`.
  const isIn = (list: string, ...entry: string[]) =>
    text.trim() !== "" && findNodeAtLocation(parseTree(text) as Node, [list, ...entry]) !== undefined;
  const isOthers = !isIn("mcpServers", name) && (isIn("servers", name) || !isIn("mcpServers"));
  const place = [isOthers && isIn("servers") ? "servers" : "mcpServers", name];
  const siblingsIn = (whole: string) =>
    findNodeAtLocation(parseTree(whole) as Node, place.slice(0, 1))?.children ?? [];
  const isNamed = ({ children }: Node) => children?.[0].value === name;
  const commaAfter = (whole: string, { offset, length }: Node) => {
    const scanner = createScanner(whole, true);
    scanner.setPosition(offset + length);
    scanner.scan();
    const at = scanner.getTokenOffset();
    return whole[at] === "," ? at : undefined;
  };
  // Removes the first entry with this name. The library would also remove the comments around it.
  const withoutFirst = (whole: string): string => {
    const siblings = siblingsIn(whole);
    const index = siblings.findIndex(isNamed);
    const { offset, length } = siblings[index];
    const own = commaAfter(whole, siblings[index]);
    const comma = own ?? (index ? commaAfter(whole, siblings[index - 1]) : undefined);
    const cut = (from: number, to: number) =>
      comma === undefined || comma < from || comma >= to
        ? whole.slice(from, to)
        : whole.slice(from, comma) + whole.slice(comma + 1, to);
    const before = cut(0, offset);
    const after = cut(offset + length, whole.length);
    return (/^[ \t]*\r?\n/.test(after) ? before.trimEnd() : before) + after;
  };
  let changed = text.trim() ? text : "{}\n";
  // Earlier entries with the same name are removed. The last one counts, but `modify` would change the first.
  const kept = entry === undefined ? 0 : 1;
  while (siblingsIn(changed).filter(isNamed).length > kept) changed = withoutFirst(changed);
  if (entry !== undefined)
    changed = applyEdits(changed, modify(changed, place, entry, { formattingOptions }));
  await writeProjectFile(path, changed);
}
