/*
 * Builds the base that the rest of the host shares and returns it as one object, from which the
 * type Ground is inferred. The windows and the function that tells the user come first, since the
 * stores opened later report problems through them. Vault, seals and settings follow, and the
 * projects, file changes and chats are built on these. Listeners registered on the way carry moved
 * projects, new turns and removed chats over to the stores that depend on them.
 */
import { mkdir } from "node:fs/promises";
import { homedir } from "node:os";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import { inPlaceOf } from "./chats/movedProjects";
import { OpenChats } from "./chats/openChats";
import { UnsentMessages } from "./chats/unsentMessages";
import { createFileChanges } from "./fileChanges/fileChanges";
import { createMedia } from "./files/media/media";
import { openSettings } from "./settings/openSettings";
import { openVault } from "./settings/openVault";
import { renameRecentProject } from "./settings/recentProjects";
import { bringUpToDate } from "./storage/formats";
import { openKnownProjects } from "./storage/knownProjects";
import { openLog } from "./storage/log";
import { openSeals } from "./storage/seals";
import { createThreads } from "./threads/threads";
import { OpenTurns } from "./turns/openTurns";
import { createTellUser } from "./windows/tellUser";
import { openWindowProjects } from "./windows/windowProjects";
import { Windows } from "./windows/windows";

/** The program's folder. The built version of this file is in its dist/host/. */
export const PROGRAM = join(dirname(fileURLToPath(import.meta.url)), "..", "..");

export type Ground = Awaited<ReturnType<typeof openGround>>;

/** Opens what all parts of the host use: stored settings and keys, the projects, and their chats. */
export async function openGround(dataDir: string) {
  const folders = {
    dataDir,
    docsDir: join(PROGRAM, "docs"),
    skillsDir: join(dataDir, "skills"),
    commandsDir: join(dataDir, "commands"),
    shippedSkillsDir: join(PROGRAM, "skills"),
    shippedCommandsDir: join(PROGRAM, "commands"),
  };
  const windows = new Windows();
  const tellUser = createTellUser(windows);
  // Must finish before the steps below, which open files in the same folder.
  await bringUpToDate(dataDir);
  // The results of the two mkdir calls are dropped. If one of the five steps rejects, openGround
  // rejects too.
  const [vault, seals, settings] = await Promise.all([
    openVault(join(dataDir, "keys")),
    openSeals(dataDir),
    openSettings(join(dataDir, "settings.json"), tellUser),
    mkdir(folders.skillsDir, { recursive: true }),
    mkdir(folders.commandsDir, { recursive: true }),
  ]);
  // A failed vault doesn't stop the host: the user is told, and the rest opens as usual.
  if (vault.failure) tellUser(vault.failure);
  const known = await openKnownProjects({ dataDir, seals, reportDamage: tellUser });
  known.onLeft(({ folder }, left) => {
    renameRecentProject(settings, left, folder).catch((error: Error) => tellUser(error.message));
  });
  const projects = await openWindowProjects(join(dataDir, "windows.json"), {
    windows,
    known,
    reportDamage: tellUser,
  });
  const log = openLog(join(dataDir, "logs", "vantre.log"), vault.secrets);
  const threads = createThreads();
  const turns = new OpenTurns(windows);
  // An empty variable counts as unset here.
  const studioRoot = process.env.VANTRE_STUDIO_ROOT || join(homedir(), "Vantre Studio");
  const fileChanges = createFileChanges({
    dataDir,
    windows,
    threads,
    reportDamage: tellUser,
    searched: {
      // The list of known projects lacks the folders that Vantre has made for itself, such as the copy in which a routine works.
      projects: () => [...known.all().map(({ folder }) => folder), ...projects.opened()],
      studioRoot,
    },
  });
  turns.onTurn({
    admitted: ({ chatId, userPrompt }) => {
      // An empty prompt still begins a reply; only a turn without a prompt doesn't.
      if (userPrompt !== undefined) fileChanges.beginReply(chatId);
    },
    ended: () => {},
  });
  const chats = new OpenChats({
    profile: "default",
    // This is a function, so a mode that is chosen later applies without opening the chats again.
    newChatMode: () => settings.preferences().lastChosenPermissionMode,
    unsent: new UnsentMessages(join(dataDir, "unsent-messages"), windows, tellUser),
    seals,
    movedProjects: {
      path: join(dataDir, "chat-homes.json"),
      known,
      moved: (ids, from, to) => fileChanges.replacePaths(ids, inPlaceOf(from, to)),
    },
    reportDamage: tellUser,
  });
  // A chat can be reported as removed because it has moved. Its file changes are kept then, and
  // the `moved` callback above rewrites their paths instead.
  chats.onChange(({ chatId, isRemoved, isMoved }) => {
    if (isRemoved && !isMoved) fileChanges.forget(chatId).catch((error: Error) => tellUser(error.message));
  });
  return {
    ...folders,
    windows,
    tellUser,
    reportDamage: tellUser,
    vault,
    seals,
    settings,
    known,
    projects,
    log,
    threads,
    studioRoot,
    fileChanges,
    chats,
    media: createMedia(chats, threads),
    turns,
  };
}
