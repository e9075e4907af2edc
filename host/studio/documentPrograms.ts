import { homedir } from "node:os";
import { findProgram } from "../system/findProgram";
import { runToEnd } from "../system/spawn";

const PACKAGES = [
  "docx",
  "openpyxl",
  "xlsxwriter",
  "pptx",
  "reportlab",
  "pypdf",
  "matplotlib",
  "pandas",
  "PIL",
];
const LIST = `import importlib.util, platform; print(platform.python_version(), *[name for name in ${JSON.stringify(PACKAGES)} if importlib.util.find_spec(name)])`;
/** On a Mac and on Windows, LibreOffice isn't on the PATH. */
const LIBRE_OFFICE = [
  "/Applications/LibreOffice.app/Contents/MacOS/soffice",
  "C:\\Program Files\\LibreOffice\\program\\soffice.exe",
];
const OTHERS: [name: string, programs: string[]][] = [
  ["Node", ["node"]],
  ["LibreOffice", ["soffice", "libreoffice"]],
  ...LIBRE_OFFICE.map((path): [string, string[]] => [`LibreOffice (${path})`, [path]]),
  ["Pandoc", ["pandoc"]],
];

async function describePython(): Promise<string | undefined> {
  for (const name of ["python3", "python"]) {
    // On Windows, "python3" may only open the app store. Then it prints no version, and "python" is tried.
    const printed = await runToEnd(name, ["-c", LIST], { cwd: homedir(), timeout: 5000 }).catch(() => null);
    const [version, ...packages] = printed?.stdout.toString().trim().split(" ") ?? [];
    if (version)
      return `Python ${version} (${name}) with ${packages.join(", ") || "none of the usual packages"}`;
  }
}

let found: Promise<string> | undefined;

/** Lists this machine's programs for making documents. Prompts contain the list, so that no agent has to search. */
export function documentPrograms(): Promise<string> {
  found ??= describePython().then((python) =>
    [python, ...OTHERS.flatMap(([name, programs]) => (findProgram(programs) ? name : []))]
      .filter(Boolean)
      .join("; "),
  );
  return found;
}
