import { promptInputStore } from "../../chat";

const appendWithSpace = (text: string, addition: string): string =>
  text && !text.endsWith(" ") ? `${text} ${addition}` : text + addition;

export type DictatedText = ReturnType<typeof createDictatedText>;

/** What is dictated behind the text of a chat's composer. Sessions that overlap write it in the order they began. */
export function createDictatedText(chatId: string) {
  const read = () => promptInputStore.getState().openInput(chatId).text;
  let baseline = read();
  let written = baseline;
  const parts: { words: string[]; inBaseline: number }[] = [];
  return {
    chatId,
    /** Writes for one session. Each call gets all of its text so far. */
    addWriter(): (transcript: string) => void {
      const own = { words: [] as string[], inBaseline: 0 };
      parts.push(own);
      return (transcript) => {
        // A composer is writable again once another chat has the microphone, and what was typed there since stays.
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
