/**
 * The list pairs test files with a reason and, mostly, with the beginnings of test names. Before
 * each test, the hook in onWindows.ts takes the first row whose file is the test's and one of
 * whose beginnings fits the name, and skips the test with the row's reason. A row without
 * beginnings means the whole file, and that hook passes over it. A file can have several rows, one
 * for each reason, as fileTools.test.ts has.
 */
const BASH = "Git for Windows, whose bash runs the commands, doesn't start under Wine.";
/**
 * In writeFile.test.ts this takes out "keeps links" and "writes through a link", while the file's
 * other tests still run unless another row names them.
 */
const LINKS = "Wine makes no symbolic links.";
/**
 * Node can change only the write permission there, so a mode such as 0o600 doesn't read back as it
 * was set.
 */
const BITS = "Windows has no bits for who may read a file.";
/**
 * Node's path functions join with backslashes on Windows, so a path written out with slashes
 * doesn't equal what they return.
 */
const SLASHES = "It expects the slashes of Linux.";
/**
 * A named pipe in a folder is one example, as in "doesn't wait for a pipe". The reason also stands
 * for whole files, such as moveToTrash.test.ts.
 */
const LINUX = "It's about programs, names or places that Windows doesn't have.";
/**
 * This is about folders. The row of listContext.test.ts writes out a reason of its own, as that
 * one is about files.
 */
const BIRTH = "Wine changes a folder's time of birth, by which a moved project is known.";
/**
 * Only the named tests of projectTree.test.ts and watchPaths.test.ts are left out for this, but
 * the whole of fork.test.ts.
 */
const WATCHES = "Wine tells too little of what changes in a folder, and removes none that is watched.";
/**
 * Its rows name single tests, so a slow test doesn't take the rest of its file with it. A renamed
 * test no longer fits its row and runs again.
 */
const SLOW = "Under Wine it takes longer than anybody waits.";

/**
 * The host's tests that can't pass on Windows, or not under Wine, and why: single ones by how their names begin, or a
 * whole file. The list only gets shorter.
 */
export const notOnWindows: [file: string, reason: string, ...tests: string[]][] = [
  ["host/agent/commands/collectOutput.test.ts", BASH],
  ["host/agent/commands/commandGrants.test.ts", LINKS],
  ["host/agent/commands/lastChecks.test.ts", BASH],
  ["host/agent/commands/readCommand.test.ts", BASH],
  ["host/agent/commands/shellForOne.test.ts", BASH],
  ["host/agent/commands/shells.test.ts", BASH],
  ["host/agent/tasks/backgroundCommands.test.ts", BASH],
  ["host/agent/tools/fileTools.test.ts", LINKS, "edits a file with", "makes new files", "names every place"],
  ["host/agent/tools/fileTools.test.ts", BASH, "looks at files before and after a command"],
  ["host/agent/tools/fileTools.test.ts", LINUX, "doesn't wait for a pipe"],
  ["host/assistance/commands/readCommands.test.ts", LINKS, "follows links"],
  [
    "host/chats/movedProjects.test.ts",
    BIRTH,
    "gives the chats",
    "names a moved",
    "moves chats",
    "goes on with what",
  ],
  ["host/chats/movedProjects.test.ts", LINKS, "knows one history"],
  ["host/chats/linkGuard.test.ts", LINKS],
  ["host/chats/sideRecords/sideRecords.test.ts", LINKS, "leaves a record alone"],
  ["host/disk/writeFile.test.ts", LINKS, "keeps links", "writes through a link"],
  ["host/disk/writeFile.test.ts", LINUX, "loses nothing of a file"],
  ["host/disk/writtenPath.test.ts", SLASHES],
  ["host/fileChanges/fileChanges.test.ts", BITS, "takes a file back to its very bytes"],
  ["host/fileChanges/fileChanges.test.ts", LINKS, "takes back a file that the chat wrote by two names"],
  ["host/fileChanges/othersWork.test.ts", SLOW, "takes a file that is just being saved"],
  ["host/fileChanges/othersWork.test.ts", LINUX, "moves a new file to the trash"],
  [
    "host/fileChanges/followRenames.test.ts",
    LINUX,
    "tells when a moved file can't get its old name back",
    "reverts all of",
    "takes the user's words back with",
    "puts each file back",
    "makes no copy of a photo",
  ],
  ["host/fileChanges/takeUpCommits.test.ts", LINUX, "goes on with the review of a committed"],
  ["host/files/project/projectTree.test.ts", LINUX, "lists everything"],
  [
    "host/files/project/projectTree.test.ts",
    WATCHES,
    "tells of every",
    "tells a rename",
    "gives the whole",
    "tells that",
  ],
  ["host/files/search/search.test.ts", LINUX],
  ["host/files/tokens/projectTokens.test.ts", SLASHES],
  ["host/studio/listContext.test.ts", "Wine tells no file's time of birth.", "sees that an older file"],
  ["host/system/trash/moveToTrash.test.ts", LINUX],
  [
    "host/hooks/hooks.test.ts",
    BASH,
    "gives a hostile",
    "adds what",
    "tests a hook on",
    "shows what a command",
  ],
  ["host/models/listing/listing.test.ts", SLOW, "takes a list without an end"],
  ["host/routines/routines.test.ts", SLOW, "a routine or a change that couldn't be saved"],
  ["host/settings/openVault.test.ts", BITS, "keeps keys"],
  ["host/skills/fork.test.ts", WATCHES],
  ["host/storage/formats.test.ts", BIRTH],
  ["host/storage/knownProjects.test.ts", SLASHES, "goes by the mark"],
  ["host/storage/knownProjects.test.ts", LINKS, "knows a folder by"],
  ["host/storage/watchPaths.test.ts", WATCHES, "follows a folder"],
  ["host/system/processGuard.test.ts", BASH],
  ["host/taskGraph/channels.test.ts", BASH, "tells no result"],
  ["host/taskGraph/channels.test.ts", LINUX, "deletes the tests", "brings a file"],
  ["host/taskGraph/testRuns/testRuns.test.ts", BASH, "judges", "reads the last", "stops a script"],
  ["host/taskGraph/tools/tools.test.ts", LINKS, "puts tests back"],
  ["host/taskGraph/tools/tools.test.ts", SLOW, "keeps the tests"],
  [
    "host/terminals/terminals.test.ts",
    LINUX,
    "gives a shell",
    "writes nothing",
    "takes no shell",
    "counts a command",
  ],
  ["host/voice/history/history.test.ts", BITS, "keeps the audio"],
  ["host/windows/ending.test.ts", LINUX],
];
