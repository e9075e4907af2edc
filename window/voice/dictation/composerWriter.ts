import { promptInputStore } from "../../chat";

const appendWithSpace = (text: string, addition: string): string =>
  text && !text.endsWith(" ") ? `${text} ${addition}` : text + addition;

/** Writes a session's text behind what a chat's composer holds. Each call gets all of that text so far. */
export function createComposerWriter(chatId: string): (transcript: string) => void {
  const read = () => promptInputStore.getState().openInput(chatId).text;
  let baseline = read();
  let written = baseline;
  let wordsWritten = 0;
  let wordsInBaseline = 0;
  return (transcript) => {
    // A composer is writable again once another chat has the microphone, and what was typed there since stays.
    if (read() !== written) {
      baseline = written = read();
      wordsInBaseline = wordsWritten;
    }
    const words = transcript.match(/\S+/g) ?? [];
    if (words.length <= wordsInBaseline) return;
    wordsWritten = words.length;
    written = appendWithSpace(baseline, words.slice(wordsInBaseline).join(" "));
    promptInputStore.getState().writeText(chatId, written);
  };
}
