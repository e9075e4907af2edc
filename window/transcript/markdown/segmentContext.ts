import { createContext } from "react";
import type { CodeBlockBodyProps } from "../codeBlock/CodeBlockBody";

/** What the code blocks within a text know of the segment around them. */
export type SegmentDetails = Pick<
  CodeBlockBodyProps,
  | "finalized"
  | "segmentType"
  | "segmentIndex"
  | "hasTerminalCommandExecuted"
  | "setTerminalCommandExecuted"
  | "onReplaceSegment"
>;

export const SegmentContext = createContext<SegmentDetails>({
  finalized: true,
  segmentType: "text",
  segmentIndex: 0,
});
