import { mkdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { replaceFile } from "../../storage/replaceFile";

/** The browser's own number for "never". */
const NEVER = 2;

/**
 * A page can name addresses that the browser should load ahead. Those requests pass by all that keeps a page from the
 * servers of this machine, and only this setting of the profile ends them. The browser mustn't run yet.
 */
export async function loadNothingAhead(profile: string): Promise<void> {
  const folder = join(profile, "Default");
  const file = join(folder, "Preferences");
  const settings = await readFile(file, "utf8")
    .then(JSON.parse)
    .catch(() => ({}));
  if (settings.net?.network_prediction_options === NEVER) return;
  settings.net = { ...settings.net, network_prediction_options: NEVER };
  await mkdir(folder, { recursive: true, mode: 0o700 });
  await replaceFile(file, JSON.stringify(settings), { mode: 0o600 });
}
