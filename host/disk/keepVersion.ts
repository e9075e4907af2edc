import { writeFile } from "node:fs/promises";
import { basename, dirname, join, parse } from "node:path";
import { hostText } from "../../contract";

/**
 * Keeps the user's version of a file that is replaced or deleted. It's put beside the file, with the time at which the
 * user saved it in its name, for example "letter 2026-05-01 14.30.00.docx". Returns this name.
 */
export async function keepVersion(
  path: string,
  content: Buffer,
  savedAt: number,
  tellUser: (text: string) => void,
): Promise<string> {
  const { name, ext } = parse(path);
  const saved = new Date(savedAt);
  const inOwnZone = new Date(saved.getTime() - saved.getTimezoneOffset() * 60_000).toISOString();
  const version = `${name} ${inOwnZone.slice(0, 19).replace("T", " ").replaceAll(":", ".")}${ext}`;
  // If the file exists, this version has been kept before.
  await writeFile(join(dirname(path), version), content, { flag: "wx" }).catch((error) => {
    if (error.code !== "EEXIST") throw error;
  });
  tellUser(hostText("versionKept", { name: basename(path), version }));
  return version;
}
