import { LogCategory, logger } from "../../logger";
import { trimOuterNewlines } from "./lineText";
import { RelativeIndenter } from "./RelativeIndenter";
import { dmpApply, dmpLinesApply, type Strategy, type StrategyTexts, searchAndReplace } from "./strategies";

interface PreprocessingOptions {
  stripBlankLines: boolean;
  relativeIndent: boolean;
}

const preprocessingOptionSets: readonly PreprocessingOptions[] = [
  { stripBlankLines: false, relativeIndent: false },
  { stripBlankLines: true, relativeIndent: false },
  { stripBlankLines: false, relativeIndent: true },
  { stripBlankLines: true, relativeIndent: true },
];

/** From the strictest to the one that allows for most. */
const searchReplaceStrategies: readonly {
  name: string;
  apply: Strategy;
  preprocs: readonly PreprocessingOptions[];
}[] = [
  { name: "search_and_replace", apply: searchAndReplace, preprocs: preprocessingOptionSets },
  { name: "dmp_apply", apply: dmpApply, preprocs: preprocessingOptionSets },
  { name: "dmp_lines_apply", apply: dmpLinesApply, preprocs: preprocessingOptionSets },
];

/** The new text of the file by the first attempt that places the pair; nothing when none does. */
export function applyStrategyCascade(
  searchText: string,
  replaceText: string,
  originalText: string,
): string | undefined {
  for (const { name, apply, preprocs } of searchReplaceStrategies)
    for (const options of preprocs) {
      const result = runStrategyWithPreprocessing({ searchText, replaceText, originalText }, apply, options);
      if (result === undefined) continue;
      logger.info(
        LogCategory.RENDERER,
        "[SEARCH-REPLACE] Placed by {} with {}",
        name,
        JSON.stringify(options),
      );
      return result;
    }
  return undefined;
}

function runStrategyWithPreprocessing(
  texts: StrategyTexts,
  strategy: Strategy,
  { stripBlankLines, relativeIndent }: PreprocessingOptions,
): string | undefined {
  const stripped = stripBlankLines ? mapTexts(texts, trimOuterNewlines) : texts;
  if (!relativeIndent) return strategy(stripped);

  const indenter = new RelativeIndenter(Object.values(stripped));
  const relative = orNothing(() => mapTexts(stripped, (text) => indenter.makeRelative(text)));
  const result = relative && strategy(relative);
  return result === undefined ? undefined : orNothing(() => indenter.makeAbsolute(result));
}

const mapTexts = (texts: StrategyTexts, change: (text: string) => string): StrategyTexts => ({
  searchText: change(texts.searchText),
  replaceText: change(texts.replaceText),
  originalText: change(texts.originalText),
});

/** A text that can't be written this way only ends the attempt. */
function orNothing<Result>(attempt: () => Result): Result | undefined {
  try {
    return attempt();
  } catch {
    return undefined;
  }
}
