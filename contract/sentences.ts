/**
 * In prose and tables, a paragraph, list item or row makes sense without the others. Code needs all that belongs to a change.
 */
export const isProse = (filePath: string): boolean => /\.(md|markdown|txt|rst|csv|tsv)$/i.test(filePath);

/** Lines without a word, such as "}" or a blank one, stand in many places of a text, so they don't tell what was changed. */
export const hasWord = (line: string): boolean => /[\p{L}\p{N}]/u.test(line);

/**
 * The line break or space before a sentence belongs to it. So what is added behind a sentence leaves it unchanged. The number
 * before a heading or item, as in "## 6. Birds", is no sentence.
 */
const SENTENCE_START = /(?<!\r)(?=\r?\n)|(?<=\S[.!?])(?<!\n[\s#]*\d+\.)(?= )|(?<=。)/;

/**
 * Splits a text into lines, and these into sentences, since a paragraph can be one long line. The first line gets a line
 * break before it, as all others have one.
 */
export const sentencesOf = (text: string, lineBreak = "\n"): string[] =>
  (lineBreak + text).split(SENTENCE_START);

/** Whether this is the first sentence of a line. */
export const startsLine = (sentence: string): boolean => /^\r?\n/.test(sentence);
