/*
 * Tries to place one search text in a file by combining search strategies with ways to prepare the
 * texts. Each combination runs on its own copy of the texts, and the first result wins, so the
 * order of both lists decides how tolerant a match may be. A failed attempt yields undefined and
 * the next one starts from the untouched texts.
 */
import { LogCategory, logger } from "../../logger";
import { trimOuterNewlines } from "./lineText";
import { RelativeIndenter } from "./RelativeIndenter";
import { dmpApply, dmpLinesApply, type Strategy, type StrategyTexts, searchAndReplace } from "./strategies";

interface PreprocessingOptions {
  stripBlankLines: boolean;
  relativeIndent: boolean;
}

/**
 * Plain texts come first, so a match that needs no preparation is preferred within each strategy.
 */
const preprocessingOptionSets: readonly PreprocessingOptions[] = [
  { stripBlankLines: false, relativeIndent: false },
  { stripBlankLines: true, relativeIndent: false },
  { stripBlankLines: false, relativeIndent: true },
  { stripBlankLines: true, relativeIndent: true },
];

interface NamedStrategy {
  name: string;
  apply: Strategy;
}

const EXACT: NamedStrategy = { name: "search_and_replace", apply: searchAndReplace };

/** The ways to find a pair's search text in the file, from the strictest to the most tolerant. */
const searchReplaceStrategies: readonly NamedStrategy[] = [
  EXACT,
  { name: "dmp_apply", apply: dmpApply },
  { name: "dmp_lines_apply", apply: dmpLinesApply },
];

/** The file's new text from the first strategy that can place the pair; undefined if none can. */
export function applyStrategyCascade(
  searchText: string,
  replaceText: string,
  originalText: string,
  strategies = searchReplaceStrategies,
): string | undefined {
  // The strategy is the outer loop: exact search goes through all four preparations before a
  // tolerant one starts. With the default list that makes at most 12 attempts.
  for (const strategy of strategies)
    for (const options of preprocessingOptionSets) {
      const texts = { searchText, replaceText, originalText };
      const text = runStrategyWithPreprocessing(texts, strategy.apply, options);
      // Compared with undefined because an empty string is a valid result: the pair may have
      // removed everything.
      if (text === undefined) continue;
      logger.info(
        LogCategory.RENDERER,
        "[SEARCH-REPLACE] Placed by {} with {}",
        strategy.name,
        JSON.stringify(options),
      );
      return text;
    }
  return undefined;
}

/** Whether the file contains the text, at any indentation. */
export const holds = (fileText: string, searchText: string): boolean =>
  applyStrategyCascade(searchText, searchText, fileText, [EXACT]) !== undefined;

function runStrategyWithPreprocessing(
  texts: StrategyTexts,
  strategy: Strategy,
  { stripBlankLines, relativeIndent }: PreprocessingOptions,
): string | undefined {
  // All three texts are trimmed, the file's too: "\n\na" becomes "a\n".
  const stripped = stripBlankLines ? mapTexts(texts, trimOuterNewlines) : texts;
  if (!relativeIndent) return strategy(stripped);

  // The marker has to be free in all three texts, as each of them is converted with it.
  const indenter = new RelativeIndenter(Object.values(stripped));
  const relative = orNothing(() => mapTexts(stripped, (text) => indenter.makeRelative(text)));
  const result = relative && strategy(relative);
  // A strategy can leave steps that no longer add up, such as an outdent deeper than the present
  // indentation. Converting back then throws, and the attempt counts as failed.
  return result === undefined ? undefined : orNothing(() => indenter.makeAbsolute(result));
}

const mapTexts = (texts: StrategyTexts, change: (text: string) => string): StrategyTexts => ({
  searchText: change(texts.searchText),
  replaceText: change(texts.replaceText),
  originalText: change(texts.originalText),
});

/** An error here only means that this attempt fails. */
function orNothing<Result>(attempt: () => Result): Result | undefined {
  // Only the conversions run in here. An exception from a strategy itself goes on to the caller
  // and ends the cascade.
  try {
    return attempt();
  } catch {
    return undefined;
  }
}
