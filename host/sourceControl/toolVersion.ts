import { runToEnd } from "../system/spawn";

export async function toolVersion(command: "git" | "gh" | "glab"): Promise<string | null> {
  try {
    const { stdout } = await runToEnd(command, ["--version"], { timeout: 5000 });
    return stdout.match(/\d+(?:\.\d+)+/)?.[0] ?? stdout.trim();
  } catch {
    return null;
  }
}
