/*
 * Prepares the replacement of a passage in a file. The new text is worked out at once from the
 * text just read, and prepareFileChange gets both the result and the function that makes it. Edits
 * that delete much are additionally led through `writeOver`.
 */
import { CHANGED_MEANWHILE } from "../../../contract";
import { ownerChat } from "../actor";
import type { MadeDocuments } from "../changes/madeDocuments";
import { prepareFileChange, type WriteKeeper, withTextOf } from "./fileChange";
import { countPassages, replaceText, tearsLine } from "./replaceText";
import { type Tool, ToolError } from "./tool";

/** An edit that makes a text shorter by this many characters deletes a sentence or more. */
const MUCH = 100;

export const createEdit = (
  fileChanges: WriteKeeper,
  { writeOver }: Pick<MadeDocuments, "writeOver">,
): Tool => ({
  name: "Edit",
  description:
    "Replaces a passage of a file. The old text must stand in the file exactly once, blanks and indents included, and without the line numbers that Read shows.",
  parameters: {
    type: "object",
    properties: {
      file_path: { type: "string" },
      old_string: { type: "string", description: "The exact text to replace" },
      new_string: { type: "string", description: "The text in its place" },
      replace_all: { type: "boolean", description: "Replace every occurrence" },
      what: { type: "string", description: "What changes, in a few words" },
      why: { type: "string", description: "Why, in a few words" },
    },
    required: ["file_path", "old_string", "new_string"],
  },
  prepare({ file_path, old_string, new_string, replace_all = false, what, why }, context) {
    return withTextOf(file_path, context, async ({ path, label, before }) => {
      // Null means that there is no file; an empty file goes on.
      if (before === null)
        throw new ToolError(context.paths.describeRename(path) ?? `There is no file ${label}.`);
      const places = countPassages(before, old_string);
      const done = places > 1 ? `Edited ${places} places of ${label}.` : `Edited ${label}.`;
      const wasChanged = await context.paths.hasChanged(path);
      // Takes the text as a parameter, so it can also be applied to one that differs from
      // `before`. Then, or if the file had already changed, it first makes sure that the edit
      // doesn't tear a line.
      const change = (text: string) => {
        if ((wasChanged || text !== before) && tearsLine(text, old_string, new_string))
          throw new ToolError(label + CHANGED_MEANWHILE);
        return replaceText(text, old_string, new_string, replace_all);
      };
      // Called while preparing, so an edit that can't be made fails before `run`.
      const after = change(before);
      const call = await prepareFileChange(
        { path, label, before, after, change, action: "edit", what, why, done },
        context,
        fileChanges,
      );
      // From 500 characters to 401 is 99 less and returns the plain call; down to 400 is 100 less
      // and goes on. A text that grows gives a negative number and returns here too.
      if (before.length - after.length < MUCH) return call;
      const file = { chatId: ownerChat(context), filePath: path };
      // Replaces only `run`; the consent stays as prepared, and the approval is handed through to
      // the original.
      return { ...call, run: (isApproved) => writeOver(file, async () => call.run(isApproved)) };
    });
  },
});
