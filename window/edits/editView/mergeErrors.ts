import { i18n } from "../../i18n";
import { MergeErrorType, type SearchReplaceError, type SearchReplacePair } from "../searchReplace/types";

/** The errors of a failed merge that the view explains. */
export const BlockMergeErrorType = {
  NO_MATCH: "NO_MATCH",
  MULTIPLE_MATCHES: "MULTIPLE_MATCHES",
  OVERLAPPING_MATCHES: "OVERLAPPING_MATCHES",
  ADV_SEARCH_FAILED: "ADV_SEARCH_FAILED",
} as const;

export function mergeErrorMessage(type: string): string {
  if (type === BlockMergeErrorType.NO_MATCH) return i18n.t("chat:merge.errors.noMatch");
  if (type === BlockMergeErrorType.MULTIPLE_MATCHES) return i18n.t("chat:merge.errors.multipleMatches");
  if (type === BlockMergeErrorType.OVERLAPPING_MATCHES) return i18n.t("chat:merge.errors.overlappingMatches");
  if (type === BlockMergeErrorType.ADV_SEARCH_FAILED) return i18n.t("chat:merge.errors.advSearchFailed");
  return refusalMessage(type) ?? type;
}

/** Why a file can't be edited, even though the edit itself is valid. */
export function refusalMessage(type: string): string | undefined {
  if (type === MergeErrorType.OUTSIDE_PROJECT) return i18n.t("chat:merge.errors.outsideProject");
  if (type === MergeErrorType.UNREADABLE) return i18n.t("chat:merge.errors.unreadable");
}

export interface MergeErrorGroup {
  type: string;
  /** numbers of the pairs that the errors are about, from 1 */
  pairNumbers: number[];
}

/** Groups errors by kind, in order of appearance. Each group lists the pairs that its errors are about. */
export function groupMergeErrors(
  errors: readonly SearchReplaceError[],
  pairs: readonly SearchReplacePair[],
): MergeErrorGroup[] {
  const groups = new Map<string, Set<number>>();
  for (const { errorType, searchString, nextFindString } of errors) {
    const numbers = groups.get(errorType) ?? new Set();
    groups.set(errorType, numbers);
    const texts = [searchString, nextFindString]
      .filter((text) => text)
      .map((text) => text?.toLowerCase() ?? "");
    for (const [index, { search }] of pairs.entries())
      if (texts.some((text) => search.toLowerCase().includes(text))) numbers.add(index + 1);
  }
  return [...groups].map(([type, numbers]) => ({ type, pairNumbers: [...numbers].sort((a, b) => a - b) }));
}
