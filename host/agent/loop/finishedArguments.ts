import { parseJson } from "../../../contract";

/** Longer values aren't told early. They are mostly file text, and the whole call brings them soon enough. */
const LONGEST_VALUE = 2000;

/**
 * Reads the arguments of a call while they stream, and tells each one that is complete. It looks at
 * every character once.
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
