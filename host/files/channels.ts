/**
 * Gives Vantre's windows access to the user's files. For each open project, a thread keeps the file tree up to date
 * (`project/`).
 *
 * Existing files are only overwritten through `disk/writeFile.ts`, so that a crash doesn't leave half a file.
 */

import { lstat } from "node:fs/promises";
import { basename, join, relative } from "node:path";
import { hostText, LogCategory, planSeedOfFile } from "../../contract";
import { wholeText } from "../../contract/wire";
import type { MessageHandlers, RequestHandlers } from "../channels";
import { inProject } from "../channels/inProject";
import type { OpenChats } from "../chats/openChats";
import { assertFolder } from "../disk/assertFolder";
import { checkName, createFile, createFolder, renameEntry } from "../disk/editTree";
import { isInside } from "../disk/followLinks";
import { fullPath } from "../disk/fullPath";
import { fileFacts, isFolder, readAsDataUrl, readText } from "../disk/readFile";
import { writeText } from "../disk/writeFile";
import type { FileChanges } from "../fileChanges/fileChanges";
import type { Settings } from "../settings/openSettings";
import { answers } from "../storage/answers";
import type { KnownProjects } from "../storage/knownProjects";
import type { Log } from "../storage/log";
import { copyFileToClipboard } from "../system/copyFileToClipboard";
import { openPath, revealItem } from "../system/fileManager";
import { moveToTrash } from "../system/trash/moveToTrash";
import type { Threads } from "../threads/threads";
import type { TellUser } from "../windows/tellUser";
import type { WindowProjects } from "../windows/windowProjects";
import type { Windows } from "../windows/windows";
import { extractAttachment } from "./extract/extractAttachment";
import { findEditorFile, findNamedFile } from "./findEditorFile";
import type { FolderPicker } from "./folderPicker/folderPicker";
import { listFolders } from "./folderPicker/listFolders";
import { createLostTexts } from "./keepLostText";
import type { Media } from "./media/media";
import { createProjectFolders, treeOf, treeTextOf } from "./project/projectFolders";
import { searchContents } from "./search/searchContents";
import { searchNames } from "./search/searchNames";
import { fileTasks } from "./threadTasks";
import { createTokenCounts } from "./tokens/tokenCounts";
import { openUnsavedTexts } from "./unsaved/unsavedTexts";
import { watchOpenFiles } from "./watchOpenFiles";

/**
 * What the handlers need from the rest of the host. `Pick` limits the larger services to the
 * methods used here, so the compiler shows which of them this code depends on.
 */
interface Services {
  dataDir: string;
  known: KnownProjects;
  windows: Windows;
  threads: Threads;
  media: Media;
  projects: WindowProjects;
  picker: FolderPicker;
  log: Log;
  fileChanges: Pick<
    FileChanges,
    "writeForUser" | "willBeShown" | "followRename" | "followOthersRename" | "findAgain" | "placeOfNamed"
  >;
  chats: Pick<OpenChats, "unsent">;
  settings: Pick<Settings, "preferences">;
  tellUser: TellUser;
}

/**
 * Builds the handlers and returns them in two tables. A handler gets the calling window first and
 * then what that window sent. State that outlasts a call lives in the objects created at the top,
 * so this is to be called once per set of windows. `folders` is returned as well, so that the
 * caller works with the same open projects as the handlers.
 */
export function filesChannels({
  dataDir,
  known,
  windows,
  threads,
  media,
  projects,
  picker,
  log,
  fileChanges,
  chats,
  settings,
  tellUser,
}: Services) {
  const unsaved = openUnsavedTexts(join(dataDir, "unsaved-files"), {
    // Asked anew through a function, since windows open and close while the store lives on.
    isOpen: (windowId) => windows.isOpen(windowId),
    reportDamage: (what) => log.warn(LogCategory.FILE_BROWSER, "{}", what),
  });
  // Must exist before the file watches and the token counts, which both receive it. The handlers
  // also ask it for the project of the calling window.
  const folders = createProjectFolders({
    known,
    windows,
    projects,
    threads,
    reportProblem: (what) => log.warn(LogCategory.FILE_BROWSER, "{}", what),
  });
  const fileWatches = watchOpenFiles({ windows, folders, fileChanges });
  const tokens = createTokenCounts(windows, folders);
  const keepLostText = createLostTexts(tellUser);
  /** Moves a file or folder to the trash. A missing one counts as deleted. */
  const discard = async (path: string) => {
    // Resolved once, so that the trash and the check after a failure look at the same place.
    const place = fullPath(path);
    // An error is only swallowed if it is ENOENT and `lstat` finds nothing either. Any other
    // error, such as a missing permission, is thrown without asking `lstat`. `lstat` doesn't
    // follow links, so a link whose target is gone still counts as existing.
    await moveToTrash(place).catch(async (error: NodeJS.ErrnoException) => {
      // If the file still exists, it's the trash that is missing.
      if (error.code !== "ENOENT" || (await lstat(place).catch(() => null))) throw error;
    });
    return true;
  };

  // Takes the chat first and returns the lookup by path, which is the form that `findNamedFile`
  // and `findEditorFile` are given. Without a chat, `placeOfNamed` gets `undefined` for it.
  const presentPathFor = (chatId?: string) => (path: string) => fileChanges.placeOfNamed(path, chatId);

  // `satisfies` checks the names and arguments of the channels against the contract, but keeps the
  // precise type of this object. `Partial` allows it to leave channels out.
  const requests = {
    "read-file-content": async (_caller, path) => {
      // Awaited before the file is read, so a failure here means that the window gets an error and
      // no text.
      await fileChanges.willBeShown(fullPath(path));
      const text = await readText(path);
      // Compares with null instead of testing for a falsy value, because an empty file gives an
      // empty text and must not look like a missing one.
      return text === null ? null : wholeText(text);
    },
    "read-file-as-data-url": (_caller, path) => readAsDataUrl(path),
    "write-file-content": async (caller, path, content, before, editedFrom) => {
      const project = folders.current(caller);
      // The write would make a missing folder again.
      if (project && isInside(path, project)) await assertFolder(project);
      const place = fullPath(path);
      // The studio saves unasked. Elsewhere, the user may prefer their text to one that another program has put there.
      const mayLose = editedFrom !== undefined || settings.preferences().workspaceMode === "studio";
      // This has to come before the write, after which the file no longer holds the text that
      // could be lost. It is skipped if the window didn't say which text it started from, or if
      // there is no new text.
      if (mayLose && typeof before === "string" && content !== null)
        await keepLostText(place, before, content);
      // Only defined here. `writeForUser` receives it as a function and so decides when the file
      // is written.
      const write = async () => {
        if (await writeText(path, content, before))
          tellUser(hostText("savedAsUtf8", { name: basename(path) }));
      };
      // Awaited, so that a failed write reaches the window as an error and `true` is only returned
      // afterwards.
      await fileChanges.writeForUser(place, write, editedFrom);
      return true;
    },
    "get-file-last-modified": async (_caller, path) => (await fileFacts(path))?.modifiedAt ?? null,
    "get-file-size": async (_caller, path) => (await fileFacts(path))?.size ?? null,
    "find-file": async (caller, paths, chatId) => {
      // The paths are tried one after the other, and the first that exists wins. If only the
      // second of two exists, the place found for the second is returned. `fileFacts` gives null
      // for a missing file instead of throwing, so a miss doesn't end the search. It accepts
      // folders too.
      for (const written of paths) {
        const path = await findNamedFile(folders.current(caller) ?? "", written, presentPathFor(chatId));
        if (await fileFacts(path)) return path;
      }
      return null;
    },
    "directory-exists": async (_caller, path) => {
      // A window asks this for all recent projects. Some may lie on a network drive that doesn't answer. Each
      // question to such a drive blocks one of the few threads that Node has for files.
      const isProject = known.all().some(({ folder }) => folder === path);
      // Throws instead of returning false, because false would tell the window that the folder is
      // gone, while a silent drive leaves that open. Paths that aren't known projects skip this
      // question.
      if (isProject && !(await answers(path))) throw new Error(hostText("projectSilent", { folder: path }));
      return isFolder(path);
    },

    "set-project-dir": (caller, path) => folders.open(caller, path),
    "read-directory": async (caller, path) => treeOf(await folders.readDirectory(caller, path)),
    "read-directory-text": async (caller, path) => treeTextOf(await folders.readDirectory(caller, path)),
    "force-refresh-tree": (caller, request) => {
      // A request without a path means the project of the calling window. If that window has none
      // either, nothing is refreshed.
      const path = request?.path ?? folders.current(caller);
      return path ? folders.refresh(caller, path) : undefined;
    },
    "open-folder-dialog": (caller) => picker.pick(caller),
    "folder-picker:list": (_caller, path, files) => listFolders(path ?? undefined, files),
    "watch-file": (caller, path) => fileWatches.start(caller, path),
    "unwatch-file": (caller, path) => fileWatches.stop(caller, path),

    createFile: (_caller, path, content) => createFile(fullPath(path), content),
    createFolder: (_caller, path) => createFolder(fullPath(path)),
    // Files and folders are deleted in the same way, so both channels share `discard`, and
    // deleting something twice succeeds both times.
    deleteFile: (_caller, path) => discard(path),
    deleteFolder: (_caller, path) => discard(path),
    renameNode: async (_caller, from, to) => {
      const isRenamed = await renameEntry(fullPath(from), fullPath(to));
      // Follows only after the entry has really been renamed. Otherwise the file changes would be
      // moved to a path where there is no file.
      if (isRenamed) await fileChanges.followRename(fullPath(from), fullPath(to));
      return isRenamed;
    },
    validateNodeName: (_caller, name, isDirectory, parent) => checkName(name, isDirectory, parent),
    "os:open-path": (_caller, path) => openPath(path),
    "os:reveal-item": (_caller, path) => revealItem(path),
    "os:copy-to-clipboard": (_caller, path) => copyFileToClipboard(path),

    "search-project-text": async (_caller, root, text, caseSensitive) => {
      const query = { root, text, caseSensitive };
      // Both searches run at the same time, but names come before contents in the answer,
      // whichever finishes first. If one search fails, the whole request fails. The last argument
      // of `searchContents` says whether the text is a regular expression.
      const [names, contents] = await Promise.all([searchNames(query), searchContents(query, false)]);
      return [...names, ...contents];
    },
    "search-project-regex": (_caller, root, text, caseSensitive) =>
      searchContents({ root, text, caseSensitive }, true),
    "search-file-names": (_caller, root, text, caseSensitive) => searchNames({ root, text, caseSensitive }),
    "search-content-only": (_caller, root, text, caseSensitive) =>
      searchContents({ root, text, caseSensitive }, false),

    "get-token-count": (_caller, path) => threads.run(fileTasks.countFileTokens, path),
    "get-directory-token-counts": (caller, folder) => tokens.read(caller, folder),
    "load-project-token-counts": (caller) => tokens.start(caller),
    "refresh-token-counts": (caller) => {
      // The `true` sets this apart from `load-project-token-counts`, which starts the count
      // without it.
      tokens.start(caller, true);
      const project = folders.current(caller);
      // Not awaited, so the window gets its answer before the tree is refreshed. An error is
      // dropped, since nobody would be left to receive it.
      if (project) folders.refresh(caller, project, true).catch(() => {});
    },
    "stop-token-counting": (caller) => tokens.stop(caller),
    // The host makes no summaries of files.
    "update-project-summary": () => {},
    "get-all-file-summaries": () => ({ summaries: [] }),
    "highlight-syntax": (_caller, lines, language) => threads.run(fileTasks.highlightLines, lines, language),

    // After a project was renamed, a window may still send its old path. So unsaved texts are stored by the file's path
    // within the project, which stays the same.
    "unsaved-text:find": async (_caller, project, paths) => {
      // With the project `/work/shop`, the file `/work/shop/src/a.ts` is looked up as `src/a.ts`.
      // Reading, adding parts and keeping must build this key in the same way, or a stored text
      // isn't found again.
      const found = await unsaved.find(
        known.at(project),
        paths.map((path) => relative(project, path)),
      );
      // Answers with the paths as the window sent them and in their order, not with the relative
      // ones from the store.
      return paths.filter((path) => found.includes(relative(project, path)));
    },
    "unsaved-text:read": async ({ windowId }, project, path, left) => {
      const text = await unsaved.read(windowId, known.at(project), relative(project, path), left);
      // If there is no stored text, the empty result is passed on as it is. Otherwise only
      // `content` is replaced and the other fields stay.
      return text && { ...text, content: wholeText(text.content) };
    },
    "unsaved-text:part": ({ windowId }, project, path, ...part) =>
      unsaved.addPart(windowId, known.at(project), relative(project, path), ...part),
    "unsaved-text:keep": ({ windowId }, project, path, ...text) =>
      unsaved.keep(windowId, known.at(project), relative(project, path), ...text),

    ...inProject(known, {
      "media:save": (_caller, ...file) => media.attach(...file),
      "media:saveBuffer": (_caller, ...file) => media.attach(...file),
      "media:readBase64": (_caller, ...file) => media.readBase64(...file),
      "media:isSame": (_caller, ...files) => media.isSame(...files),
      "media:delete": async ({ windowId }, project, chatId, mediaRef) => {
        // An attachment that `chats.unsent` still reports stays stored. The request succeeds in
        // that case too, so its success doesn't prove that the file was deleted.
        if (!(await chats.unsent.hasAttachment(chatId, mediaRef, windowId)))
          await media.delete(project, chatId, mediaRef);
      },
    }),
    "file:open-in-editor": async (caller, path, sourceChatId, startLine, endLine, fromInlineFileLink) => {
      const project = projects.of(caller.windowId)?.folder ?? null;
      const found = await findEditorFile(project, path, known.all(), presentPathFor(sourceChatId));
      // The failure goes back unchanged to the window that asked, and no editor is told to open
      // anything.
      if (!found.success) return found;
      // Sends the path that was found, which can differ from the one asked for. It goes to the
      // calling window only. The `success` returned below means that the file was found and the
      // event sent, not that an editor already shows it.
      windows.send(caller, "file:open-in-editor", {
        filePath: found.filePath,
        sourceChatId,
        planSeed: planSeedOfFile(found.filePath),
        startLine,
        endLine,
        fromInlineFileLink,
      });
      return { success: true };
    },
    "attachment:extract": (_caller, request) => extractAttachment(request, { threads, media, known }),
  } satisfies Partial<RequestHandlers>;
  // Unlike the request of the same name, this refresh needs a path and hides its errors, because
  // the window doesn't wait for an answer.
  const messages = {
    "force-refresh-tree": (caller, { path }) => void folders.refresh(caller, path).catch(() => {}),
    "folder-picker:picked": (_caller, answer) => picker.picked(answer),
  } satisfies Partial<MessageHandlers>;
  return { requests, messages, folders };
}
