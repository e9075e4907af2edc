/*
 * Writes each part of a problem report to its own file in a new folder. The description and the
 * log pass through `withoutSecrets` first, the log after decoding, since a secret can't be found
 * in base64.
 */
import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { ErrorReport } from "../../contract";

/** Saves a problem report as files that the user can read and send. Returns the path of their folder. */
export async function saveReport(
  reportsFolder: string,
  report: ErrorReport,
  withoutSecrets: (text: string) => string,
): Promise<string> {
  // Windows allows no colons in file names, so `03:04:05` becomes `03-04-05`.
  const folder = join(reportsFolder, new Date().toISOString().replaceAll(":", "-"));
  await mkdir(folder, { recursive: true, mode: 0o700 });
  const { appVersion, os } = report.userInfo;
  const save = (name: string, content: string | Buffer) => writeFile(join(folder, name), content);
  await save("report.md", withoutSecrets(`${report.description}\n\nVantre ${appVersion}, ${os}\n`));
  if (report.logs)
    await save("vantre.log", withoutSecrets(Buffer.from(report.logs, "base64").toString("utf8")));
  // A screenshot may come as a data URL. `data:image/jpeg;base64,AAAA` is cut to `AAAA`.
  const attachments = {
    "chat.zip": report.chatArchive,
    "screenshot.jpg": report.screenshot?.replace(/^data:[^,]*,/, ""),
  };
  for (const [name, base64] of Object.entries(attachments))
    if (base64 && typeof base64 === "string") await save(name, Buffer.from(base64, "base64"));
  return folder;
}
