import { parseJson } from "../../../contract";

/**
 * Values with more characters of JSON than this aren't reported. Most of them are the text of a file, which nobody
 * needs early.
 */
const LONGEST_VALUE = 2000;

/**
 * While a model writes a tool call, the call's JSON arrives in pieces. Pass each piece to the returned function. It
 * calls `onArgument` for each argument as soon as that is complete.
 */
export function finishedArguments(
  onArgument: (name: string, value: unknown) => void,
): (text: string) => void {
  let depth = 0;
  let inText = false;
  let escaped = false;
  let name: string | undefined;
  let piece = "";

  function endPiece(): void {
    const value = piece.length <= LONGEST_VALUE ? parseJson(piece) : undefined;
    piece = "";
    if (name !== undefined && value !== undefined) onArgument(name, value);
    name = undefined;
  }

  return (text) => {
    for (const character of text) {
      if (inText) {
        if (escaped) escaped = false;
        else if (character === "\\") escaped = true;
        else if (character === '"') inText = false;
      } else if (character === '"') inText = true;
      else if (character === "{" || character === "[") {
        depth++;
        if (depth === 1) continue;
      } else if (character === "}" || character === "]") {
        depth--;
        if (depth === 0) {
          endPiece();
          continue;
        }
      } else if (depth === 1 && character === ",") {
        endPiece();
        continue;
      } else if (depth === 1 && character === ":" && name === undefined) {
        name = parseJson(piece) as string;
        piece = "";
        continue;
      }
      if (piece.length <= LONGEST_VALUE) piece += character;
    }
  };
}
