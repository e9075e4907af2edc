import { createContext } from "react";
import type { CodeBlockBodyProps } from "../codeBlock/CodeBlockBody";

/** What the code blocks within a text know of the segment around them. */
export type SegmentDetails = Pick<
  CodeBlockBodyProps,
  "finalized" | "segmentType" | "hasTerminalCommandExecuted" | "setTerminalCommandExecuted" | "onReplaceCode"
>;

export const SegmentContext = createContext<SegmentDetails>({
  finalized: true,
  segmentType: "text",
});
