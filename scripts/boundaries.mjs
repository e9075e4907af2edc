// Checks which files may import or call what; ARCHITECTURE.md explains the rules. Prints each violation, and fails if
// there is one.
import { readdirSync, readFileSync } from "node:fs";
import { dirname, join, normalize } from "node:path";

/** The window's rooms from the ground up. A room may import only the rooms before it, and only through their index. */
const ROOMS = [
  "keyboard",
  "bridge",
  "i18n",
  "logger",
  "catalogue",
  "core",
  "kit",
  "notices",
  "files",
  "webViews",
  "chat",
  "voice",
  "models",
  "extensions",
  "context",
  "edits",
  "engine",
  "transcript",
  "composer",
  "taskgraph",
  "workspace",
  "browser",
  "panels",
  "codeMap",
  "database",
  "settings",
  "companion",
  "routines",
  "benchmarks",
  "studio",
  "apps",
  "shell",
];

/**
 * The host's rooms from the ground up. A room may import only the rooms before it. Files directly in host/ may import
 * all rooms.
 */
const HOST_ROOMS = [
  "async",
  "storage",
  "disk",
  "system",
  "network",
  "chromium",
  "threads",
  "channels",
  "windows",
  "server",
  "settings",
  "chats",
  "turns",
  "models",
  "fileChanges",
  "files",
  "agent",
  "account",
  "application",
  "hooks",
  "skills",
  "mcp",
  "assistance",
  "terminals",
  "sourceControl",
  "browser",
  "screen",
  "taskGraph",
  "routines",
  "studio",
  "apps",
  "codeMap",
  "databases",
  "voice",
  "localEngine",
  "benchmarks",
];

/**
 * The added slash makes a path match by whole folder names. "window/chat", as an import names the
 * room, becomes "window/chat/" and belongs to chat, while a file such as "window/chatter.ts"
 * matches no room. Paths outside window/ give undefined.
 */
const roomOf = (path) => ROOMS.find((room) => `${path}/`.startsWith(`window/${room}/`));

/** Returns undefined for a file directly in host/, which may import all rooms. */
function hostRoomOf(path) {
  // For "host/storage/rename.ts" this gives the room "storage" and one inner name. "host/main.ts"
  // gives "main.ts" and no inner name, so the result is undefined.
  const [, room, ...inner] = path.split("/");
  // An import may name just the folder, as "host/storage", so a known room counts without inner
  // names. A folder missing from HOST_ROOMS is still returned, which lets the loop below report
  // it.
  return inner.length > 0 || HOST_ROOMS.includes(room) ? room : undefined;
}

/**
 * The folders are read relative to the working directory, so the script has to run from the
 * project's root. The paths keep their top folder, which the rules below compare.
 */
const files = ["contract", "host", "window"]
  .flatMap((top) => readdirSync(top, { recursive: true }).map((path) => join(top, path)))
  .filter((path) => /\.tsx?$/.test(path));

const breaches = [];
for (const file of files) {
  const top = file.split("/")[0];
  // Tests and their helpers are free of the rules that check this flag. The others, such as those
  // for i18next and icons, hold for them too.
  const isTest = /\.test\.tsx?$|\/testing\//.test(file);
  const text = readFileSync(file, "utf8");
  const room = roomOf(file);
  const report = (what) => breaches.push(`${file}: ${what}`);
  if (
    top === "window" &&
    !isTest &&
    !file.startsWith("window/bridge/") &&
    /new WebSocket\(|contract\/wire/.test(text)
  )
    report("only window/bridge/ talks to the host");
  // The space before "fetch(" keeps hostFetch( and calls such as client.fetch( from matching.
  if (top === "host" && !isTest && file !== "host/instance.ts" && /(await|return|=>|=) fetch\(/.test(text))
    report("the host fetches with hostFetch of host/network/, which knows the user's proxy");
  // The first half finds an import at the start of a line, and [^;]* lets its list of names run
  // over several lines. Imports that begin with "import type" start nothing and pass. The second
  // half finds modules loaded while the program runs.
  if (
    top === "host" &&
    !isTest &&
    file !== "host/system/spawn.ts" &&
    /^import (?!type )[^;]*"(node:)?child_process"|(require|import|getBuiltinModule)\("(node:)?child_process"\)/m.test(
      text,
    )
  )
    report("programs are started with host/system/spawn.ts, which takes none that lies in a project");
  if (
    top === "host" &&
    !isTest &&
    file !== "host/terminals/Terminals.ts" &&
    /import\("@lydell\/node-pty"\)/.test(text)
  )
    report("only host/terminals/ starts programs in a terminal, by their whole path");
  if (
    top === "host" &&
    !isTest &&
    file !== "host/storage/rename.ts" &&
    /^import \{[^}]*\brename\b[^}]*} from "node:fs\/promises"/m.test(text)
  )
    report("files are moved with host/storage/rename.ts, which waits while another program holds one");
  if (top === "window" && room !== "i18n" && /from "(react-)?i18next"/.test(text))
    report("texts come from window/i18n: import { useTranslation } from its index");
  // The build reads a text's group from the key in the code. In "settings:${name}" it finds no
  // group to import, and in "settings:tab${name}" only a part of one. "common:status.${name}"
  // passes, since the group "status" is written out.
  if (top === "window" && /\bt\(`\w+:\w*\$\{/.test(text))
    report("a text comes with the code that names its group: write the key's second name out");
  if (
    top === "window" &&
    room !== "i18n" &&
    !isTest &&
    /\.toLocale(Date|Time)?String\(|Intl\.(DateTime|Number)Format/.test(text)
  )
    report("dates and numbers follow the shown language: take formatDate or formatNumber of window/i18n");
  // Only a comparison with a single character counts, so key === "k" is reported but key ===
  // "Enter" and the space key are not.
  if (
    top === "window" &&
    room !== "keyboard" &&
    !isTest &&
    /\bkey(\.toLowerCase\(\))? === "[^" ]"|\bcode === "(Key|Back|Digit)/.test(text)
  )
    report(
      "letters of shortcuts are compared in window/keyboard: useShortcut, or isPressed for a view's own",
    );
  // Files of the host and the contract have no room here, so this holds for them as well.
  if (room !== "kit" && /["']lucide-react["'/]/.test(text))
    report("icons come from window/kit: add a line to its icons.tsx");
  // Finds relative paths after "from", in a bare import and in import(). Package names don't begin
  // with a dot and are skipped.
  for (const [, target] of text.matchAll(/(?:from|import)\s*\(?\s*["'](\.{1,2}\/[^"']+)["']/g)) {
    // Turns the target into a path from the root, in the form that roomOf and hostRoomOf expect:
    // "../kit" in window/chat/Chat.tsx becomes "window/kit".
    const path = normalize(join(dirname(file), target));
    const targetTop = path.split("/")[0];
    if (top === "contract" && targetTop !== "contract") report(`the contract imports neither side (${path})`);
    if (top === "host" && targetTop === "window") report(`the host doesn't import the window (${path})`);
    if (top === "window" && targetTop === "host") report(`the window doesn't import the host (${path})`);
    // hostRoomOf gives undefined for files directly in host/, which skips the check for them.
    if (top === "host" && targetTop === "host" && !isTest && hostRoomOf(file)) {
      // A smaller index is nearer the ground: storage (1) may import async (0), but not the other
      // way round. Equal indexes are imports within one room. A target directly in host/ gives -1
      // and is refused, since it may itself import every room.
      const [at, targetAt] = [hostRoomOf(file), hostRoomOf(path)].map((one) => HOST_ROOMS.indexOf(one));
      if (at < 0) report("its folder has no place in HOST_ROOMS");
      else if (targetAt < 0 || targetAt > at) report(`stands below ${path} and can't import it`);
    }
    if (top !== "window" || targetTop !== "window" || isTest) continue;
    const targetRoom = roomOf(path);
    // Imports within a room may take inner files, and files outside the rooms are bound by no
    // order.
    if (!room || !targetRoom || room === targetRoom) continue;
    // The order is checked first, so an import that breaks both rules gets one message. The second
    // rule wants the bare folder: "window/kit/icons" is refused, and so is "window/kit/index".
    if (ROOMS.indexOf(targetRoom) > ROOMS.indexOf(room))
      report(`${room} stands below ${targetRoom} and can't import it`);
    else if (path !== `window/${targetRoom}`)
      report(`takes an inner file of ${targetRoom}; import "window/${targetRoom}" instead`);
  }
}

for (const breach of breaches) console.error(breach);
if (breaches.length) process.exit(1);
