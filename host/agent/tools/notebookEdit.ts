import { randomUUID } from "node:crypto";
import type { JSONPath, ModificationOptions } from "jsonc-parser";
import { CHANGED_MEANWHILE } from "../../../contract";
import { library } from "../../system/library";
import { prepareFileChange, type WriteKeeper, withTextOf } from "./fileChange";
import { type Tool, ToolError } from "./tool";

interface Cell {
  cell_type: string;
  id?: string;
  metadata?: object;
}

interface Notebook {
  cells: Cell[];
  nbformat?: number;
  nbformat_minor?: number;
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
  prepare({ target_notebook, cell_index, mode = "replace", cell_type, new_string }, context) {
    return withTextOf(target_notebook, context, async ({ path, label, before }) => {
      if (before === null)
        throw new ToolError(context.paths.describeRename(path) ?? `There is no notebook ${label}.`);
      // The cell's number may now belong to another cell.
      if (await context.paths.hasChanged(path)) throw new ToolError(label + CHANGED_MEANWHILE);
      const notebook = readNotebook(before, label);
      const count = notebook.cells.length;
      const last = mode === "insert" ? count : count - 1;
      if (cell_index < 0 || cell_index > last)
        throw new ToolError(
          count
            ? `${label} has ${count} cells; choose an index from 0 to ${last}.`
            : `${label} has no cells.`,
        );

      const source = new_string.split(/(?<=\n)/);
      const at = ["cells", cell_index];
      const changes: [JSONPath, unknown][] = [];
      const cell = notebook.cells[cell_index];
      if (mode === "delete") changes.push([at, undefined]);
      else if (mode === "insert") changes.push([at, newCell(cell_type ?? "code", source, freshId(notebook))]);
      else if (cell_type && cell_type !== cell.cell_type)
        changes.push([at, newCell(cell_type, source, cell)]);
      else {
        const fresh = cell.cell_type === "code" ? FRESH_CODE : {};
        for (const [field, value] of Object.entries({ source, ...fresh }))
          changes.push([[...at, field], value]);
      }
      const after = changes.reduce(
        (text, [place, value]) => changeJson(text, place, value, { isArrayInsertion: mode === "insert" }),
        before,
      );
      const cells = count + { replace: 0, insert: 1, delete: -1 }[mode as "replace" | "insert" | "delete"];
      const done = `${label} now has ${cells} cells.`;
      // `change` is left out, so that the chat doesn't show the notebook's JSON with every call. The JSON is only shown
      // when the user is asked for consent.
      const { change: _, ...call } = await prepareFileChange(
        { path, label, before, after, action: "edit", done },
        context,
        fileChanges,
      );
      return call;
    });
  },
});

/**
 * Changes one value in a JSON text and leaves the rest as it stands. If the whole text were parsed and written again,
 * numbers with many digits would change.
 */
function changeJson(text: string, place: JSONPath, value: unknown, options: ModificationOptions): string {
  const indent = text.match(/\n( +|\t)"/)?.[1] ?? "";
  const eol = text.includes("\r\n") ? "\r\n" : "\n";
  const formatting = { insertSpaces: indent !== "\t", tabSize: indent.length, eol };
  const formattingOptions = indent ? formatting : undefined;
  const { applyEdits, modify } = library("jsonc-parser");
  return applyEdits(text, modify(text, place, value, { ...options, formattingOptions }));
}

const FRESH_CODE = { outputs: [], execution_count: null };

const newCell = (type: string, source: string[], { id, metadata = {} }: Partial<Cell>) => ({
  cell_type: type,
  id,
  metadata,
  source,
  ...(type === "code" ? FRESH_CODE : {}),
});

/** The id for a new cell. Only notebooks of format 4.5 or later have ids. */
const freshId = ({ nbformat = 4, nbformat_minor = 0 }: Notebook): Pick<Cell, "id"> =>
  nbformat > 4 || nbformat_minor >= 5 ? { id: randomUUID().slice(0, 8) } : {};

function readNotebook(text: string, label: string): Notebook {
  try {
    const notebook = JSON.parse(text);
    if (Array.isArray(notebook.cells)) return notebook;
  } catch {
    // A text that isn't JSON leads to the error below.
  }
  throw new ToolError(`${label} isn't a notebook that can be read.`);
}
