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
  prepare({ file_path, start_line, end_line }, context) {
    if (end_line < start_line) throw new ToolError("end_line must not lie before start_line.");
    return read.prepare({ file_path, offset: start_line, limit: end_line - start_line + 1 }, context);
  },
});
