import type { AcceptedMap } from "../../contract";
import { mergeDiffParts } from "../../contract/diffParts";
import { diffTexts } from "../../contract/diffTexts";

/** The file with the accepted changes alone. */
export const acceptedText = (baseline: string, proposed: string, decisions: AcceptedMap): string =>
  mergeDiffParts(diffTexts(baseline, proposed), decisions);
