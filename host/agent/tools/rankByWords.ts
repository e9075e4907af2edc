const NAME_COUNTS = 3;

/** Words that are left out, since most queries and texts contain them. */
const COMMON = new Set(
  (
    "a an and any are as at be by can do does for from get has have help how i if in into is it its let make me my " +
    "need new no not of on or our please so some that the them then these this to up us use used using user want " +
    "was we what when where which who will with you your " +
    "das dem den der des die ein eine einen einer für ich im ist mein mit und von wie zu zum zur " +
    "au aux avec ce dans de du en est et je la le les mon pour que qui sur un une " +
    "al che con da dei del della di gli il lo mi per una uno " +
    "como el los las mis para por se un y"
  ).split(" "),
);

/** Writing systems without spaces, such as Chinese. Their texts are cut into pairs of letters. */
const UNSPACED =
  /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}ー\p{sc=Thai}\p{sc=Lao}\p{sc=Khmer}\p{sc=Myanmar}]+/gu;

const pairsOf = (run: string): string[] => {
  const letters = [...run];
  return letters.length === 1 ? letters : letters.slice(1).map((letter, index) => letters[index] + letter);
};

/** "automates", "automating" and "automation" count as "automate", and plurals as their singular. */
const stemOf = (word: string): string =>
  word
    .replace(/^(.{3,})s$/, "$1")
    .replace(/^(.{3,}?)(ing|ed|ion|e)$/, "$1")
    .replace(/^(.{2,}(.))\2$/, "$1");

function wordsOf(text: string): Set<string> {
  const whole = text.replace(/(\p{Ll})(\p{Lu})/gu, "$1 $2").toLowerCase();
  const spaced = whole.replace(UNSPACED, " ").match(/[\p{L}\p{N}]+/gu) ?? [];
  return new Set([
    ...spaced.filter((word) => !COMMON.has(word)).map(stemOf),
    ...(whole.match(UNSPACED) ?? []).flatMap(pairsOf),
  ]);
}

/** Returns the items that share words with the query, the best first. Rare words count more. */
export function rankByWords<Item extends { name: string; description: string }>(
  items: Item[],
  query: string,
): Item[] {
  const rows = items.map((item) => ({
    item,
    name: wordsOf(item.name),
    text: wordsOf(item.description),
    score: 0,
  }));
  for (const word of wordsOf(query)) {
    const having = rows.filter(({ name, text }) => name.has(word) || text.has(word));
    const weight = Math.log(1 + (rows.length - having.length + 0.5) / (having.length + 0.5));
    for (const row of having) row.score += weight * (row.name.has(word) ? NAME_COUNTS : 1);
  }
  return rows
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score)
    .map(({ item }) => item);
}
