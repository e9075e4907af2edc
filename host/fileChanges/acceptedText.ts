import type { AcceptedMap } from "../../contract";
import { mergeDiffParts } from "../../contract/diffParts";
import { diffTexts } from "../../contract/diffTexts";

/** The file's text with only the accepted changes in it, or with all that aren't rejected. */
export const acceptedText = (
  baseline: string,
  proposed: string,
  decisions: AcceptedMap,
  withUndecided = false,
): string => mergeDiffParts(diffTexts(baseline, proposed), decisions, withUndecided);
