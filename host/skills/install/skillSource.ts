import { homedir } from "node:os";
import { isAbsolute } from "node:path";
import type { SkillSource } from "../../../contract";
import { SkillError } from "../skillError";

const githubAddress = () => (process.env.VANTRE_GITHUB_ADDRESS ?? "https://github.com").replace(/\/+$/, "");

export const remoteOf = (ownerRepo: string): string => `${githubAddress()}/${ownerRepo}.git`;

/** Whether a path is safe to pass to git: no part of it contains ".." or looks like an option. */
const isPlainPath = (path: unknown): boolean =>
  typeof path === "string" &&
  path.split("/").every((piece) => /^[^-\\\p{Cc}][^\\\p{Cc}]*$/u.test(piece) && !piece.includes(".."));

const isOwnerRepo = (ownerRepo: string) => /^\w[\w.-]*\/[\w.-]+$/.test(ownerRepo) && isPlainPath(ownerRepo);

export function isValidSource(source: SkillSource): boolean {
  switch (source?.kind) {
    case "registry":
      return isOwnerRepo(source.ownerRepo) && isPlainPath(source.slug);
    case "github":
      return (
        isOwnerRepo(source.ownerRepo) &&
        [source.subPath, source.ref].every((part) => !part || isPlainPath(part))
      );
    case "url": {
      const url = URL.canParse(source.url) ? new URL(source.url) : undefined;
      // An address with a password is refused, since installing the skill would store the password.
      return url !== undefined && /^https?:\/\//.test(source.url) && !url.username && !url.password;
    }
    case "local":
      return typeof source.path === "string" && isAbsolute(source.path);
    default:
      return false;
  }
}

export function checkSource(source: SkillSource): void {
  if (!isValidSource(source))
    throw new SkillError("INVALID_SOURCE", "This is no place that a skill can be installed from.");
}

function onGitHub(path: string): SkillSource | undefined {
  const [owner, repo, view, ref, ...inner] = path
    .replace(/[?#].*/, "")
    .split("/")
    .filter(Boolean)
    .map(decodeURIComponent);
  if (!repo) return undefined;
  const ownerRepo = `${owner}/${repo.replace(/\.git$/, "")}`;
  if (!view) return { kind: "github", ownerRepo };
  if (!ref || !(view === "tree" || (view === "blob" && inner.pop() === "SKILL.md"))) return undefined;
  return { kind: "github", ownerRepo, ref, ...(inner.length > 0 && { subPath: inner.join("/") }) };
}

export function parseSource(input: string): SkillSource | undefined {
  const text = input.trim();
  const path = text.replace(/^~(?=[\\/])/, homedir);
  if (isAbsolute(path)) return { kind: "local", path };
  const host = text.startsWith(`${githubAddress()}/`)
    ? githubAddress()
    : /^((https?:\/\/)?(www\.)?github\.com(?=\/)|git@github\.com:)/i.exec(text)?.[0];
  try {
    const isShort = /^[\w-]+\/[\w.-]+$/.test(text);
    const source =
      host || isShort ? onGitHub(text.slice(host?.length)) : ({ kind: "url", url: text } as const);
    return source && isValidSource(source) ? source : undefined;
  } catch {
    // `decodeURIComponent` throws for a "%" that doesn't begin a valid code.
    return undefined;
  }
}

/**
 * Returns a text that is the same for equal sources. If a skill with the same name is already installed, the new one
 * replaces it without a question only if both come from the same source.
 */
export function sourceIdentity(source: SkillSource): string {
  if (source.kind === "registry") return `registry ${source.ownerRepo} ${source.slug}`;
  if (source.kind === "github")
    return `github ${source.ownerRepo} ${source.subPath ?? ""} ${source.ref ?? ""}`;
  return source.kind === "url" ? source.url : source.path;
}
