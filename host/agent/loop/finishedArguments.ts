import { parseJson } from "../../../contract";

/** The longest value, as JSON, that is reported early. Longer ones are mostly file text, which can wait. */
const LONGEST_VALUE = 2000;

/**
 * Reports each argument of a tool call as soon as it's complete, so that the chat shows it while the model still writes
 * the others. Pass the call's JSON to the returned function as it streams in.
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
