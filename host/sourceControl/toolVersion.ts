import { findProgram } from "../system/findProgram";
import { runToEnd } from "../system/spawn";

/**
 * The versions of the programs that have been asked. Each new chat needs them, and starting a program holds up the host
 * for some milliseconds.
 */
const versions = new Map<string, string>();

/** Returns null if the program isn't installed. */
export async function toolVersion(command: "git" | "gh" | "glab"): Promise<string | null> {
  const file = findProgram([command]);
  if (!file) return null;
  const known = versions.get(file);
  if (known) return known;
  try {
    const { stdout } = await runToEnd(file, ["--version"], { timeout: 5000 });
    const version = stdout.match(/\d+(?:\.\d+)+/)?.[0] ?? stdout.trim();
    versions.set(file, version);
    return version;
  } catch {
    return null;
  }
}
