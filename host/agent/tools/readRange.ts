import { type Tool, ToolError } from "./tool";

export const createReadRange = (read: Tool): Tool => ({
  name: "ReadRange",
  description: "Reads some lines of one text file, both ends included.",
  parameters: {
    type: "object",
    properties: {
      file_path: { type: "string" },
      start_line: { type: "integer", description: "From 1" },
      end_line: { type: "integer" },
    },
    required: ["file_path", "start_line", "end_line"],
  },
  readsOnly: true,
  async prepare({ file_path, start_line, end_line }, context) {
    if (end_line < start_line) throw new ToolError("end_line must not lie before start_line.");
    const part = { file_path, offset: start_line, limit: end_line - start_line + 1 };
    const call = await read.prepare(part, context);
    return {
      ...call,
      run: async () => {
        const { forModel, ...result } = await call.run();
        return { ...result, forModel: typeof forModel === "string" ? noteOf(forModel, end_line) : forModel };
      },
    };
  },
});

/**
 * `text` is the result of the tool Read. If the file has more lines, it ends with a note that tells the model to go on
 * with `offset`. ReadRange has no `offset`, so this puts `start_line` into the note. If the model already has all lines
 * that it asked for, the note is removed.
 */
const noteOf = (text: string, end: number): string =>
  text.replace(/\n\[More lines follow; go on with offset (\d+)\.\]$/, (_, next) =>
    Number(next) > end ? "" : `\n[More lines follow; go on with start_line ${next}.]`,
  );
