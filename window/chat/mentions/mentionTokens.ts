import {
  type CodeReference,
  codeReferenceLabel,
  escapeTokenPath,
  parseCodeReferenceRange,
  TOKEN_PATH,
  unescapeTokenPath,
} from "../../files";
import { type CommitRef, commitRefLabel, createCommitRef } from "./commitRefs";
import { clampTokenLabel, escapeMcpTokenField, escapeMcpTokenName, unescapeTokenField } from "./tokenTexts";

/**
 * A message is plain text in which each mention is written as a token: `@{file:a.ts}`, `@{folder:src}`,
 * `@{coderef:3-9:/p/a.ts}`, `@{commit:sha|short|branch|subject}`, `@{terminal:id:label}` or `@[name](server::uri)`.
 */
export type MentionToken =
  | { type: "file" | "folder"; kind: "file" | "folder"; displayName: string }
  | { type: "coderef"; ref: CodeReference }
  | { type: "commit"; ref: CommitRef }
  | { type: "terminal"; captureId: string; label: string }
  | { type: "mcp"; name: string; serverName: string; uri: string };

export interface FoundMention {
  index: number;
  length: number;
  token: MentionToken;
}

const FILE_MENTION_TOKEN_REGEX = new RegExp(String.raw`@\{(file|folder):${TOKEN_PATH}\}`, "g");

const COMMIT_FIELD = String.raw`((?:[^\\|}]|\\.)*)`;
const LAST_COMMIT_FIELD = String.raw`((?:[^\\}]|\\.)*)`;

/** If two kinds of tokens match at the same position, the first kind in this list is used. */
const KINDS: readonly [pattern: RegExp, read: (fields: string[]) => MentionToken][] = [
  [
    FILE_MENTION_TOKEN_REGEX,
    ([kind, name]) => ({ type: kind, kind, displayName: unescapeTokenPath(name) }) as MentionToken,
  ],
  [
    new RegExp(String.raw`@\{coderef:(\d+(?:-\d+)?):${TOKEN_PATH}\}`, "g"),
    ([range, path]) => ({ type: "coderef", ref: parseCodeReferenceRange(range, unescapeTokenPath(path)) }),
  ],
  [
    new RegExp(
      String.raw`@\{commit:${Array(4).fill(COMMIT_FIELD).join("\\|")}(?:\|${LAST_COMMIT_FIELD})?\}`,
      "g",
    ),
    (fields) => {
      const [sha, shortSha, branch, subject, repo] = fields.map((field) => unescapeTokenField(field ?? ""));
      return { type: "commit", ref: createCommitRef(sha, shortSha, branch, subject, repo) };
    },
  ],
  [/@\{terminal:([a-z\d]+):([^}]*)\}/gi, ([captureId, label]) => ({ type: "terminal", captureId, label })],
  [
    /@\[((?:[^\]\\]|\\.)*)\]\(((?:[^:)\\]|\\.)+)::((?:[^)\\]|\\.)+)\)/g,
    (fields) => {
      const [name, serverName, uri] = fields.map(unescapeTokenField);
      return { type: "mcp", name, serverName, uri };
    },
  ],
];

/** Finds a text's mentions in their order. A mention inside another one is ignored. */
export function tokenizeMentions(text: string): FoundMention[] {
  if (!/@[{[]/.test(text)) return [];
  const found = KINDS.flatMap(([pattern, read]) =>
    Array.from(text.matchAll(pattern), (match) => ({
      index: match.index,
      length: match[0].length,
      token: read(match.slice(1)),
    })),
  ).sort((a, b) => a.index - b.index);
  let end = 0;
  return found.filter(({ index, length }) => {
    if (index < end) return false;
    end = index + length;
    return true;
  });
}

export type MentionPart = { type: "text"; value: string } | MentionToken;

export function splitMentionTokens(text: string): MentionPart[] {
  const parts: MentionPart[] = [];
  let end = 0;
  const addText = (until: number) => {
    if (until > end) parts.push({ type: "text", value: text.slice(end, until) });
  };
  for (const { index, length, token } of tokenizeMentions(text)) {
    addText(index);
    parts.push(token);
    end = index + length;
  }
  addText(text.length);
  return parts;
}

function labelOf(part: MentionPart): string {
  if (part.type === "text") return part.value;
  if (part.type === "coderef") return codeReferenceLabel(part.ref);
  if (part.type === "commit") return commitRefLabel(part.ref);
  if (part.type === "mcp") return part.name;
  return part.type === "terminal" ? part.label : part.displayName;
}

/** Replaces each mention with its label, for places that can't show mentions. */
export const withMentionLabels = (text: string): string => splitMentionTokens(text).map(labelOf).join("");

/** Replaces each mention with "@" and its label, for a plain text field. */
export const withTypedMentions = (text: string): string =>
  splitMentionTokens(text)
    .map((part) => (part.type === "text" ? part.value : `@${labelOf(part)}`))
    .join("");

/** Turns the labels in a plain text field back into mentions, if `before` contains these mentions. */
export function withMentionTokens(typed: string, before: string): string {
  const tokens = new Map<string, string[]>();
  for (const { index, length, token } of tokenizeMentions(before)) {
    const label = `@${labelOf(token)}`;
    tokens.set(label, [...(tokens.get(label) ?? []), before.slice(index, index + length)]);
  }
  if (tokens.size === 0) return typed;
  const labels = [...tokens.keys()].sort((a, b) => b.length - a.length).map(escapeRegExp);
  return typed.replace(new RegExp(`(?<!\\w)(?:${labels.join("|")})(?!\\w)`, "g"), (label) => {
    const [token, ...others] = tokens.get(label) ?? [label];
    // Several mentions can have the same label, so each label uses the next of them.
    if (others.length > 0) tokens.set(label, others);
    return token;
  });
}

const escapeRegExp = (text: string): string => text.replace(/[$()*+.?[\\\]^{|}]/g, "\\$&");

export const buildMentionToken = (kind: "file" | "folder", displayName: string): string =>
  `@{${kind}:${escapeTokenPath(displayName)}}`;

export const buildTerminalToken = (captureId: string, label: string): string =>
  `@{terminal:${captureId}:${clampTokenLabel(label)}}`;

export const buildMcpToken = (name: string, serverName: string, uri: string): string =>
  `@[${escapeMcpTokenName(name)}](${escapeMcpTokenField(serverName)}::${escapeMcpTokenField(uri)})`;
