/*
 * Turns the error text of an app that failed to start into what the window needs: a hint category,
 * the details to show, and a repair prompt for a new chat. The error functions work on the plain
 * string and keep no state, so their results depend on the wording of the messages. Address
 * resolution is separate and keeps a requested path within the app's own origin.
 */
import type { AppRecord } from "../../../contract";
import { fenceFor } from "../../kit";

const LAST_OUTPUT = "Last output:";

export function appStartHint(error: string): "portBusy" | "notClean" | "generic" {
  // The port test runs first, so a message that matches both patterns counts as "portBusy". The
  // word boundaries keep words such as "report" or "support" from matching.
  if (/eaddrinuse|\bin use\b|\bport\b/i.test(error)) return "portBusy";
  return /did not answer|exited before|keeps exiting/i.test(error) ? "notClean" : "generic";
}

/** The app's output, or the host's message if there is none. */
export function appStartDetails(error: string): string {
  // With the marker, "Exited early\nLast output:\nboom" gives "boom". Without it, the first line
  // is the summary and the lines after it are the details.
  const [summary, ...rest] = error.trim().split(error.includes(LAST_OUTPUT) ? LAST_OUTPUT : "\n");
  // Joining with the same separator restores later occurrences of it inside the output. If nothing
  // follows the summary, the summary itself is returned, so a one-line message isn't lost.
  return rest.join(error.includes(LAST_OUTPUT) ? LAST_OUTPUT : "\n").trim() || summary.trim();
}

/** Returns the app's start page for addresses outside its origin. */
export function resolveAppPath(base: string, path: string | undefined): string {
  // The canParse check keeps a malformed path from throwing here. A missing or empty path gives
  // null, and the comparison below then falls through to the base, which must itself be a valid
  // address.
  const url = path && URL.canParse(path, base) ? new URL(path, base) : null;
  return url?.origin === new URL(base).origin ? url.href : base;
}

/** The prompt for a new chat that repairs an app. */
export function appFixPrompt(app: AppRecord | undefined, error: string): string {
  // An unknown app leaves these fields undefined, and the sentences that need them drop out of the
  // prompt.
  const { name = "the app", id, serveMode, installed, dir } = app ?? {};
  const source = installed ? "installed from a .vtr" : "a local dev checkout";
  const shown = error.trim() || "The app opened but showed a blank screen (it did not render).";
  // The app wrote part of the text, and mustn't be able to pose as the user.
  const fence = fenceFor(shown);
  return [
    `The Vantre app "${name}"${id ? ` (id: ${id})` : ""} did not work when I opened it in Vantre. `,
    serveMode ? `Vantre serves it in "${serveMode}" mode (${source}). ` : "",
    dir ? `Its files are on disk here — fix these, do not create new ones:\n${dir}\n\n` : "",
    `Here is what Vantre showed:\n\n${fence}\n${shown}\n${fence}\n\n`,
    RULES,
  ].join("");
}

const RULES = `Fix THIS app, in place, with the smallest change that resolves the problem. Hard rules:
- Edit the existing files in the folder above. Do NOT rebuild, re-scaffold, recreate, or duplicate the app, and do NOT create a new app or a new folder.
- Do NOT change its storage engine, data format, framework, or architecture (e.g. do not switch it to SQLite or any database). Keep what it already uses.
- Never touch the user's data: it lives in VANTRE_APP_DATA_DIR, OUTSIDE this folder. Do not delete, move, reformat, or migrate it.
- Keep the app self-contained (Node built-ins only, or bundle any dependency).

Diagnose before changing anything. The cause may be the server failing to start OR the page loading but not rendering — a frontend/runtime error that a 200 from the server hides (e.g. a framework module that was never vendored, so the JS throws before the app mounts). Read the "Building a Vantre app" doc via your self-docs, then VERIFY the fix by actually RENDERING the page, not just curl: open it, or load it in headless Chromium and confirm the body has content and the console has no errors — plus the server and MCP if it has them. Report exactly what was wrong and the one change you made.`;
