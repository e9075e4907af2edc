import type { HookPayload } from "../../contract";
import { placeholderValue } from "./hookValues";

/** Longer values are cut, since systems limit the length of an environment variable. */
const LONGEST_VALUE = 30_000;

/** A placeholder, or a sign such as a quote that changes how the shell reads the following text. */
const TOKEN = /\{\{(\w+)\}\}|(?<=^|[\s;])#|\n|\$\(|[\\'"`()]/g;

/**
 * Replaces placeholders such as `{{prompt}}` in a hook's command with environment variables that hold the values. If
 * the command contained the values themselves, the shell could run parts of them as commands.
 */
export function commandLine(
  command: string,
  payload: HookPayload,
): { text: string; env: Record<string, string> } {
  const env: Record<string, string> = {};
  /** the quotes, brackets and comments that are open, the innermost last */
  const open: string[] = [];
  let escapedAt = -1;

  const text = command.replace(TOKEN, (token, name: string | undefined, at: number) => {
    const inside = open.at(-1);
    if (at === escapedAt) return token;
    // An apostrophe in a comment opens no quote.
    if (inside === "#") {
      if (token === "\n") open.pop();
      return token;
    }
    if (token === "\n") return token;
    if (name) {
      const value = placeholderValue(payload, name);
      if (value === undefined) return token;
      const variable = `VANTRE_HOOK_${name}`;
      env[variable] = value.replaceAll("\0", "").slice(0, LONGEST_VALUE);
      const reference = `\${${variable}}`;
      return inside === '"' ? reference : inside === "'" ? `'"${reference}"'` : `"${reference}"`;
    }
    if (token === inside && token !== "(") open.pop();
    else if (inside === "'") return token;
    else if (token === "\\") escapedAt = at + 1;
    else if (token === "$(") open.push("(");
    else if (token === "`") open.push(token);
    else if (inside === '"') return token;
    else if (token !== ")") open.push(token);
    else if (inside === "(") open.pop();
    return token;
  });
  return { text, env };
}
