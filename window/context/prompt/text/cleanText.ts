/** Removes parts of a model's text that it must not read again. */

const MINIMAX_MARKER = "]<]minimax[>[";

/** Some models leave parts of broken tool calls in their text. */
export const stripMinimaxMarkers = (text: string): string =>
  text.includes(MINIMAX_MARKER) ? text.replaceAll(MINIMAX_MARKER, "") : text;

const FENCE = "```";
const PROPOSED_EDIT =
  /<previously_proposed_edit\s+filename="[^"]*"[^>]*>[\s\S]*?<\/previously_proposed_edit>/g;

/** Removes proposed edits, except in code blocks, where they are examples. */
function stripPreviouslyProposedEdits(text: string): string {
  if (!text.includes("<previously_proposed_edit")) return text;
  let result = "";
  let isInside = false;
  for (let at = 0; at < text.length; ) {
    const fence = text.indexOf(FENCE, at);
    const part = text.slice(at, fence < 0 ? text.length : fence);
    result += isInside ? part : part.replace(PROPOSED_EDIT, "");
    if (fence < 0) break;
    const lineEnd = text.indexOf("\n", fence);
    at = lineEnd < 0 ? text.length : lineEnd + 1;
    result += text.slice(fence, at);
    isInside = !isInside;
  }
  return result;
}

export const cleanAssistantText = (text: string): string =>
  stripPreviouslyProposedEdits(stripMinimaxMarkers(text));
