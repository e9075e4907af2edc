import { lstat } from "node:fs/promises";
import { isMediaCopy, isWorkingFile, PermissionMode } from "../../../contract";
import { isOpenElsewhere } from "../../disk/documents";
import type { FileChanges } from "../../fileChanges/fileChanges";
import { ownerChat } from "../actor";
import { describeForModel } from "../changes/describeForModel";
import { allowStart, canBeStarted, isAllowed } from "./allowedCode";
import { changedPart } from "./changedPart";
import { readTextFile, replaceTextFile } from "./fileText";
import { readingConsent } from "./readingConsent";
import { type PreparedCall, type ToolContext, ToolError } from "./tool";

/** Writes files for chats. Keeps the old text of each file, so that the user can review the changes. */
export type WriteKeeper = Pick<FileChanges, "writeForChat" | "isAsReviewed">;

const OTHER_CHANGES = "Somebody else has changed other parts of it since you read it.";
const NOW_UTF8 = "It was in Windows-1252, which lacks some of its new characters, so now it's in UTF-8.";

/** A file that a call changes, and what was in it when the call was prepared. */
interface TextFile {
  path: string;
  label: string;
  /** null if the file doesn't exist */
  before: string | null;
}

interface FileChange extends TextFile {
  after: string;
  action: "create" | "overwrite" | "edit";
  /** makes the same change in the file's current text, which somebody else may have changed since `before` was read */
  change?(text: string): string;
  what?: string;
  why?: string;
  /** tells the model what was done */
  done: string;
}

/**
 * Reads the file that a call names, and prepares its change. The user must allow reading the file too, since an error may
 * show the file's text.
 */
export async function withTextOf(
  name: string,
  context: ToolContext,
  prepare: (file: TextFile) => Promise<PreparedCall>,
): Promise<PreparedCall> {
  const path = context.paths.resolve(name);
  const label = context.paths.label(path);
  let reading = context.paths.knows(path) ? undefined : await readingConsent("Read", [path], context);
  // If the file lies outside the project, the user is asked before it's read. If it were read first, the question about
  // the change would already contain the file's text, and would be stored with the chat.
  if (reading?.type === "directory" && (await lstat(path).catch(() => null))) {
    await context.askFirst(reading);
    reading = undefined;
  }
  try {
    return await prepare({ path, label, before: await readTextFile(path, label) });
  } catch (error) {
    if (!reading) throw error;
    // The error may tell what the file holds, so the model only gets it if the user allows reading.
    return { consent: reading, run: () => Promise.reject(error) };
  }
}

/** Prepares the call that writes a file for a chat. The call keeps what others have changed meanwhile, or fails. */
export async function prepareFileChange(
  { path, label, before, after, change, action, what, why, done }: FileChange,
  context: ToolContext,
  fileChanges: WriteKeeper,
): Promise<PreparedCall> {
  const { paths } = context;
  if (isMediaCopy(path))
    throw new ToolError(
      `${label} is a copy of what the user attached, and they wouldn't see a change of it. Find their own file and change that, or ask where it is. A new version can also be a new file in the project.`,
    );
  const isExternal = (await paths.placeOutside(path)) !== null;
  // This takes a while, and only matters for the question to the user. In a mode that allows everything, nobody is asked.
  const startsPrograms =
    context.mode() !== PermissionMode.EverythingYes && (await paths.startsPrograms(path).catch(() => true));
  // Whether the agent may also open or run the file once the user has approved this change.
  const starts =
    context.mode() !== PermissionMode.ConfirmAll && !isExternal && !startsPrograms && canBeStarted(path);
  const changed = changedPart(before ?? "", after);
  const consent: PreparedCall["change"] = {
    type: "file_editing",
    filepath: path,
    action,
    isExternal,
    ...(startsPrograms && { startsPrograms }),
    // If the user hasn't approved the old text, the question shows the whole new one, and not only what changes.
    changed: starts && !isAllowed(paths, path, before) ? changedPart("", after) : changed,
    editWhat: what,
    ...(starts && { starts }),
  };
  return {
    consent,
    resolvedPath: path,
    change: { ...consent, changed, editWhy: why },
    run: async (isApproved) => {
      const present = change && (await readTextFile(path, label));
      const now =
        change && typeof present === "string"
          ? { before: present, after: change(present) }
          : { before, after };
      if (starts && isApproved) allowStart(paths, path, after);
      // The model is told of the user's review in another way.
      const hasOthers =
        (await paths.hasChanged(path)) && !(await fileChanges.isAsReviewed(ownerChat(context), path));
      let isNowUtf8 = false;
      const write = async () => {
        isNowUtf8 = await replaceTextFile(path, label, now);
        await paths.noteRead(path);
      };
      // If the file is a script that makes a document, its old text isn't kept, since the user reviews the document and
      // not the script.
      if (isWorkingFile(path)) await write();
      else
        await fileChanges.writeForChat(
          { chatId: ownerChat(context), filePath: path, content: now.after, callId: context.callId },
          write,
        );
      const isOpen = before !== null && (await isOpenElsewhere(path));
      const stillOpen = isOpen && describeForModel([["stillOpen", path]], context.project.folder);
      const told = [done, hasOthers && OTHER_CHANGES, isNowUtf8 && NOW_UTF8, stillOpen];
      return { raw: told.filter(Boolean).join(" ") };
    },
  };
}
