import { prepareFileChange, type WriteKeeper } from "./fileChange";
import { readTextFile } from "./fileText";
import { type Tool, ToolError } from "./tool";

interface Notebook {
  cells: { cell_type: string; source: string[]; [field: string]: unknown }[];
}

export const createNotebookEdit = (fileChanges: WriteKeeper): Tool => ({
  name: "NotebookEdit",
  description: "Replaces, inserts or deletes one cell of a Jupyter notebook.",
  parameters: {
    type: "object",
    properties: {
      target_notebook: { type: "string", description: "Path of the .ipynb file" },
      cell_index: { type: "integer", description: "From 0; a new cell comes before it" },
      mode: { type: "string", enum: ["replace", "insert", "delete"], description: "Default: replace" },
      cell_type: { type: "string", enum: ["code", "markdown"] },
      new_string: { type: "string", description: "The cell's new text" },
    },
    required: ["target_notebook", "cell_index", "new_string"],
  },
  async prepare({ target_notebook, cell_index, mode = "replace", cell_type, new_string }, context) {
    const path = context.paths.resolve(target_notebook);
    const label = context.paths.label(path);
    const before = await readTextFile(path, label);
    if (before === null) throw new ToolError(`There is no notebook ${label}.`);
    const notebook = readNotebook(before, label);
    const { cells } = notebook;
    const last = mode === "insert" ? cells.length : cells.length - 1;
    if (cell_index < 0 || cell_index > last)
      throw new ToolError(`${label} has ${cells.length} cells; choose an index from 0 to ${last}.`);
    const source = new_string.split(/(?<=\n)/);
    if (mode === "delete") cells.splice(cell_index, 1);
    else if (mode === "insert") cells.splice(cell_index, 0, newCell(cell_type ?? "code", source));
    else if (cell_type && cell_type !== cells[cell_index].cell_type)
      cells[cell_index] = newCell(cell_type, source);
    else {
      const cell = cells[cell_index];
      cells[cell_index] = { ...cell, source, ...(cell.cell_type === "code" ? FRESH_CODE : {}) };
    }
    const indent = before.match(/\n( +|\t)"/)?.[1] ?? " ";
    const after = JSON.stringify(notebook, null, indent) + (before.endsWith("\n") ? "\n" : "");
    const done = `${label} now has ${cells.length} cells.`;
    const { change: _, ...call } = await prepareFileChange(
      { path, before, after, done },
      context,
      fileChanges,
    );
    return call;
  },
});

const FRESH_CODE = { outputs: [], execution_count: null };

const newCell = (type: string, source: string[]): Notebook["cells"][number] => ({
  cell_type: type,
  metadata: {},
  source,
  ...(type === "code" ? FRESH_CODE : {}),
});

function readNotebook(text: string, label: string): Notebook {
  try {
    const notebook = JSON.parse(text);
    if (Array.isArray(notebook.cells)) return notebook;
  } catch {
    // The error below says it.
  }
  throw new ToolError(`${label} isn't a notebook that can be read.`);
}
