import { delimiter } from "node:path";

/** Variables that weren't set by the user, but by Vantre, npm or the host's terminal. */
const NOT_THE_USERS = /^(VANTRE_.*|npm_.*|INIT_CWD|TMUX(_PANE)?|STY|COLUMNS|LINES|TERM_PROGRAM(_VERSION)?)$/;
const ADDED_BY_NPM = /node_modules[\\/]\.bin$|node-gyp-bin$/;
/** Where the user has chosen no editor, npm sets one of these. With the path of Windows' editor, `git commit` fails. */
const EDITOR_OF_NPM = /^vi$|\\notepad\.exe$/i;

/**
 * Returns the environment variables for programs that run for the user, such as shells. The variables that `npm start`
 * has added are left out, since they would disturb the user's own tools, such as version managers.
 */
export function userEnvironment(env: NodeJS.ProcessEnv = process.env): Record<string, string> {
  const kept = Object.entries(env).flatMap(([name, value]) => {
    if (value === undefined || NOT_THE_USERS.test(name)) return [];
    if (!env.npm_lifecycle_event) return [[name, value]];
    if (name === "EDITOR" && EDITOR_OF_NPM.test(value)) return [];
    if (name.toUpperCase() !== "PATH") return [[name, value]];
    const folders = value.split(delimiter).filter((folder) => !ADDED_BY_NPM.test(folder));
    return [[name, folders.join(delimiter)]];
  });
  return Object.fromEntries(kept);
}
