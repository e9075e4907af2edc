import { CHANGED_MEANWHILE } from "../../../contract";
import { ownerChat } from "../actor";
import type { MadeDocuments } from "../commands/madeDocuments";
import { prepareFileChange, type WriteKeeper, withReadingConsent } from "./fileChange";
import { keepTextFormat, readTextFile } from "./fileText";
import { type Tool, type ToolContext, ToolError } from "./tool";

/** No program opens such a file if it holds plain text. */
const NO_TEXT = /\.(docx|docm|odt|xlsx|xlsm|ods|pptx|odp|pdf)$/i;

export function createWrite(fileChanges: WriteKeeper, { writeOver }: Pick<MadeDocuments, "writeOver">): Tool {
  const warned = new Set<string>();
  /** Refuses a call that may be a mistake. If the chat's model repeats the call, it's allowed. */
  const warnOnce = ({ chatId }: ToolContext, text: string) => {
    const warning = `${chatId} ${text}`;
    if (warned.has(warning)) return;
    warned.add(warning);
    throw new ToolError(text);
  };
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
      const path = context.paths.resolve(file_path);
      const label = context.paths.label(path);
      return withReadingConsent(path, context, async () => {
        const before = await readTextFile(path, label);
        if (before === null && NO_TEXT.test(path))
          throw new ToolError(`${label} can't be written as text. Make it with a script.`);
        const rename = context.paths.describeRename(path);
        if (before === null && rename)
          warnOnce(context, `${rename} Write there, or repeat the call if a new ${label} is to be made.`);
        if (before !== null && !context.paths.knows(path))
          warnOnce(
            context,
            `${label} exists already. Read it first, or repeat the call if it's to be replaced whatever it holds.`,
          );
        // Checked only now, so that a change during `readTextFile` is noticed too.
        if (before !== null && (await context.paths.hasChanged(path)))
          throw new ToolError(label + CHANGED_MEANWHILE);
        const done =
          before === null
            ? `File successfully created: ${label}`
            : `File written with its new text: ${label}`;
        const call = await prepareFileChange(
          { path, before, after: keepTextFormat(before, content), what, why, done },
          context,
          fileChanges,
        );
        if (before === null) return call;
        for (const info of [call.consent, call.change])
          if (info?.type === "file_editing") info.action = "overwrite";
        const file = { chatId: ownerChat(context), filePath: path };
        return { ...call, run: (isApproved) => writeOver(file, async () => call.run(isApproved)) };
      });
    },
  };
}
