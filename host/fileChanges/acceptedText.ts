import type { AcceptedMap } from "../../contract";
import { mergeDiffParts } from "../../contract/diffParts";
import { diffTexts } from "../../contract/diffTexts";

/** The file's text with only the accepted changes in it. */
export const acceptedText = (baseline: string, proposed: string, decisions: AcceptedMap): string =>
  mergeDiffParts(diffTexts(baseline, proposed), decisions);
