import { mkdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { replaceFile } from "../../storage/replaceFile";

const NEVER = 2;

/**
 * Turns off the browser's preloading, whose requests `guardDocuments` can't check. Works only before the browser
 * starts.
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
