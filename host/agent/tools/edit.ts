import { lookingInto, prepareFileChange, type WriteKeeper } from "./fileChange";
import { readTextFile } from "./fileText";
import { replaceText } from "./replaceText";
import { type Tool, ToolError } from "./tool";

export const createEdit = (fileChanges: WriteKeeper): Tool => ({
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
    required: ["file_path", "old_string", "new_string", "what", "why"],
  },
  prepare({ file_path, old_string, new_string, replace_all = false, what, why }, context) {
    const path = context.paths.resolve(file_path);
    const label = context.paths.label(path);
    return lookingInto(path, context, async () => {
      if (await context.paths.hasChanged(path))
        throw new ToolError(`${label} was changed since you read it. Read it again, then repeat the edit.`);
      const before = await readTextFile(path, label);
      if (before === null) throw new ToolError(`There is no file ${label}. To make it, use Write.`);
      const after = replaceText(before, old_string, new_string, replace_all);
      return prepareFileChange(
        { path, before, after, what, why, done: `Edited ${label}.` },
        context,
        fileChanges,
      );
    });
  },
});
