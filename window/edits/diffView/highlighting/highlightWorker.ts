/*
 * Splits each requested text into coloured lines and answers with the request's id, which finds
 * the waiting caller.
 */
import type { HighlightAnswer, HighlightRequest } from "./highlighterPool";
import { tokenizeLines } from "./tokenizeLines";

addEventListener("message", ({ data: { id, text, language } }: MessageEvent<HighlightRequest>) => {
  const answer: HighlightAnswer = { id, lines: tokenizeLines(text, language) };
  postMessage(answer);
});
