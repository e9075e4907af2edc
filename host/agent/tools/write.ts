/*
 * Builds the tool with which the model writes a whole file. Preparing a call decides between
 * creating and overwriting, and refuses or questions a call that could destroy something. What
 * passes is handed to `prepareFileChange`, and for an existing file the returned `run` is wrapped
 * so that the write goes through `writeOver`. Two memories outlive the single call and are kept
 * apart by chat: the warnings already given, and the last text written to a file that held the
 * user's own changes.
 */
import { CHANGED_MEANWHILE } from "../../../contract";
import { ownerChat } from "../actor";
import type { MadeDocuments } from "../changes/madeDocuments";
import { prepareFileChange, type WriteKeeper, withTextOf } from "./fileChange";
import { keepTextFormat } from "./fileText";
import { type Tool, type ToolContext, ToolError } from "./tool";

/** No program opens such a file if it holds plain text. */
const NO_TEXT = /\.(docx|docm|odt|xlsx|xlsm|ods|pptx|odp|pdf)$/i;

/** The model has read a longer text and still knows it. */
const MOST_CHARACTERS = 4000;

/** Returns what to tell the model once it has written a text anew in which the user had written too. */
function describeGone(before: string, after: string): string {
  // Lines are compared without their indentation, and one counts as kept if it occurs anywhere in
  // the new text, even within a longer line. Blank lines never count as gone, since every text
  // includes "". With "a", "  b", "" and "c" before and "a", "b" after, only "c" is left.
  const lines = before.split(/\r?\n/).filter((line) => !after.includes(line.trim()));
  if (lines.length === 0) return "";
  const gone = lines.join("\n");
  // Above the limit the lines themselves are left out, but the model is still told that the user
  // had written there.
  const which = gone.length > MOST_CHARACTERS ? "" : ` These lines are gone now:\n${gone}`;
  return `\nThe user had written in it too. Put back what is theirs, unless it was to go.${which}`;
}

export function createWrite(
  fileChanges: WriteKeeper,
  { writeOver, holdsUnkept }: Pick<MadeDocuments, "writeOver" | "holdsUnkept">,
): Tool {
  const warned = new Set<string>();
  /** Refuses a call that may be a mistake. If the chat's model repeats the call, it's allowed. */
  const warnOnce = ({ chatId }: ToolContext, text: string) => {
    // The chat and the whole text form the key, so a warning with another wording, or in another
    // chat, is given anew.
    const warning = `${chatId} ${text}`;
    if (warned.has(warning)) return;
    warned.add(warning);
    throw new ToolError(text);
  };
  /** What chats have written anew, by chat and path. Only texts are here in which the user had written. */
  const written = new Map<string, string>();
  return {
    name: "Write",
    description:
      "Writes a whole file, with its folders. Use it for new files and for those that change completely; change the others with Edit.",
    parameters: {
      type: "object",
      properties: {
        file_path: { type: "string" },
        content: { type: "string", description: "The whole new text" },
        what: { type: "string", description: "What changes, in a few words" },
        why: { type: "string", description: "Why, in a few words" },
      },
      required: ["file_path", "content"],
    },
    prepare({ file_path, content, what, why }, context) {
      return withTextOf(file_path, context, async ({ path, label, before }) => {
        // Asked before the write and remembered for `run`, which needs to know whose text was
        // there beforehand.
        const holdsUsers = before !== null && (await holdsUnkept(path));
        if (before === null) {
          if (NO_TEXT.test(path))
            throw new ToolError(`${label} can't be written as text. Make it with a script.`);
          const rename = context.paths.describeRename(path);
          if (rename)
            warnOnce(context, `${rename} Write there, or repeat the call if a new ${label} is to be made.`);
        } else if (!context.paths.knows(path)) {
          if (holdsUsers)
            throw new ToolError(
              `${label} exists already, and the user has written in it too. Read it first, and keep what is theirs.`,
            );
          warnOnce(
            context,
            `${label} exists already. Read it first, or repeat the call if it's to be replaced whatever it holds.`,
          );
        } else if (await context.paths.hasChanged(path)) throw new ToolError(label + CHANGED_MEANWHILE);
        const action = before === null ? "create" : "overwrite";
        const done =
          before === null
            ? `File successfully created: ${label}`
            : `File written with its new text: ${label}`;
        const after = keepTextFormat(before, content);
        const call = await prepareFileChange(
          { path, label, before, after, action, what, why, done },
          context,
          fileChanges,
        );
        if (before === null) return call;
        const file = { chatId: ownerChat(context), filePath: path };
        return {
          ...call,
          // If the write throws, `written` stays as it was, so a text that failed this way is
          // never taken for the chat's own.
          run: async (isApproved) => {
            const result = await writeOver(file, async () => call.run(isApproved));
            if (!holdsUsers) return result;
            const own = `${context.chatId} ${path}`;
            // If the file still holds exactly what this chat last wrote, the user has added
            // nothing since, and telling the model again would be noise. This has to be compared
            // before the next line replaces the entry.
            const isOwn = written.get(own) === before;
            written.set(own, after);
            return isOwn ? result : { ...result, raw: result.raw + describeGone(before, after) };
          },
        };
      });
    },
  };
}
