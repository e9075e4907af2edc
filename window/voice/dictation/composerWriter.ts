import { closeGaps } from "../../../contract";
import { promptInputStore } from "../../chat";

/** Removes needless spaces only from the addition, since `text` should stay as the user typed it. */
const appendWithSpace = (text: string, addition: string): string =>
  /\S$/.test(text)
    ? text.slice(0, -1) + closeGaps(`${text.slice(-1)} ${addition}`)
    : text + closeGaps(addition);

export type DictatedText = ReturnType<typeof createDictatedText>;

/**
 * Writes dictated text after the text in a chat's composer. Overlapping sessions are written in the order in which they
 * started.
 */
export function createDictatedText(chatId: string) {
  const read = () => promptInputStore.getState().openInput(chatId).text;
  let baseline = read();
  let written = baseline;
  const parts: { words: string[]; inBaseline: number }[] = [];
  return {
    chatId,
    /** Returns a writer for one session. Each call must pass the session's whole text so far. */
    addWriter(): (transcript: string) => void {
      const own = { words: [] as string[], inBaseline: 0 };
      parts.push(own);
      return (transcript) => {
        // The user may have edited the composer, which is possible once another chat has the microphone. The edits are
        // kept.
        if (read() !== written) {
          baseline = written = read();
          for (const part of parts) part.inBaseline = part.words.length;
        }
        const words = transcript.match(/\S+/g) ?? [];
        if (words.length <= own.inBaseline) return;
        own.words = words;
        const added = parts.flatMap(({ words, inBaseline }) => words.slice(inBaseline));
        written = appendWithSpace(baseline, added.join(" "));
        promptInputStore.getState().writeText(chatId, written);
      };
    },
  };
}
