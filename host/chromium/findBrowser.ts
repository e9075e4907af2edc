import { findProgram } from "../system/findProgram";

/** The commands of browsers that can show a window without an address bar. */
const COMMANDS = [
  "chromium",
  "chromium-browser",
  "google-chrome",
  "google-chrome-stable",
  "brave-browser",
  "microsoft-edge",
  "microsoft-edge-stable",
  "vivaldi",
  "chrome.exe",
  "msedge.exe",
];

/** Where these browsers usually are if their commands aren't on the PATH. */
const usualPlaces = ({ LOCALAPPDATA, ProgramFiles = "C:\\Program Files" }: NodeJS.ProcessEnv) => [
  "/snap/bin/chromium",
  "/opt/google/chrome/chrome",
  "/Applications/Google Chrome.app/Contents/MacOS/Google Chrome",
  "/Applications/Chromium.app/Contents/MacOS/Chromium",
  "/Applications/Brave Browser.app/Contents/MacOS/Brave Browser",
  "/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge",
  "/Applications/Vivaldi.app/Contents/MacOS/Vivaldi",
  // These browsers may be installed for all users, or for one.
  ...[ProgramFiles, LOCALAPPDATA ?? ProgramFiles].flatMap((folder) =>
    [
      "Google\\Chrome\\Application\\chrome",
      "BraveSoftware\\Brave-Browser\\Application\\brave",
      "Vivaldi\\Application\\vivaldi",
    ].map((program) => `${folder}\\${program}.exe`),
  ),
  "C:\\Program Files (x86)\\Google\\Chrome\\Application\\chrome.exe",
  "C:\\Program Files (x86)\\Microsoft\\Edge\\Application\\msedge.exe",
];

/** Returns the browser that the user has set in VANTRE_BROWSER, or else the first that is installed. */
export function findBrowser(env: NodeJS.ProcessEnv = process.env): string | null {
  if (env.VANTRE_BROWSER) return env.VANTRE_BROWSER;
  return findProgram([...COMMANDS, ...usualPlaces(env)], env);
}
