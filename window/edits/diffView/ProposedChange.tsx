import { useMemo } from "react";
import { diffTexts } from "../diffParts/diffTexts";
import { DiffView } from "./DiffView";

export interface ProposedChangeProps {
  path: string;
  /** the first line of both texts, counted from 1 */
  line: number;
  before: string;
  after: string;
}

/** What an edit would do to a file, down to each blank. */
export function ProposedChange({ path, line, before, after }: ProposedChangeProps) {
  const hunks = useMemo(
    () => [{ oldStart: line, newStart: line, parts: diffTexts(before, after) }],
    [line, before, after],
  );
  return <DiffView name={path} hunks={hunks} wordWrap />;
}
