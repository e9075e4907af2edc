import type { AcceptedMap } from "../../contract";
import { mergeDiffParts } from "../../contract/diffParts";
import { diffTexts } from "../../contract/diffTexts";

/** Applies the accepted changes to the baseline, and with `withUndecided` also those that aren't decided yet. */
export const acceptedText = (
  baseline: string,
  proposed: string,
  decisions: AcceptedMap,
  withUndecided = false,
): string => mergeDiffParts(diffTexts(baseline, proposed), decisions, withUndecided);
