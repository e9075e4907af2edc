import { memo, useContext, useEffect, useMemo, useRef, useState } from "react";
import { toDisplayText } from "../../edits";
import { usePrefersReducedMotion } from "../../kit";
import { CodeBlockBody } from "../codeBlock/CodeBlockBody";
import { RevealEnabledContext } from "../reveal/revealEnabled";
import { useRevealFrontier } from "../reveal/revealFrontier";
import { REVEAL_SKIP_EVENT, streamingRevealTracker } from "../reveal/streamingRevealTracker";
import { useStreamingReveal } from "../reveal/useStreamingReveal";
import { MarkdownPiece } from "./MarkdownPiece";
import { SegmentContext, type SegmentDetails } from "./segmentContext";
import { splitGrowingMarkdown, splitGrownMarkdown, splitMarkdown } from "./splitMarkdown";

export interface TextSegment {
  type: "text" | "code" | "terminal";
  /** as it is shown; code with its fence */
  fullContent: unknown;
  /** code without its fence */
  innerContent: unknown;
}

export interface MarkdownTextSegmentProps extends Omit<Partial<SegmentDetails>, "segmentType"> {
  /** the place in the reply */
  index: number;
  segment: TextSegment;
  /** something follows in the reply */
  hasSegmentAfter?: boolean;
  revealRateMultiplier?: number;
  /** after the end of the stream the reveal goes on, instead of jumping to the end */
  revealPlaysOut?: boolean;
}

/** A part of a reply: text that may still be arriving, or code. */
export const MarkdownTextSegment = memo(
  (props: MarkdownTextSegmentProps) => {
    const { segment, finalized = false } = props;
    const { type, fullContent, innerContent } = segment;
    const { hasTerminalCommandExecuted, setTerminalCommandExecuted, onReplaceCode } = props;
    const details = useMemo(
      () => ({
        // Of a text, only what is still being written isn't final.
        finalized: finalized || type === "text",
        segmentType: type,
        hasTerminalCommandExecuted,
        setTerminalCommandExecuted,
        onReplaceCode,
      }),
      [finalized, type, hasTerminalCommandExecuted, setTerminalCommandExecuted, onReplaceCode],
    );
    const text = toDisplayText(fullContent);
    if (type !== "text") {
      const language = type === "terminal" ? type : (/^```(\w*)/.exec(text)?.[1] ?? "");
      return <CodeBlockBody {...details} innerCode={toDisplayText(innerContent)} language={language} />;
    }
    return (
      <SegmentContext value={details}>
        <RevealedText {...props} text={text} finalized={finalized} />
      </SegmentContext>
    );
  },
  (before, after) =>
    SHOWN_PROPERTIES.every((name) => before[name] === after[name]) &&
    before.segment.type === after.segment.type &&
    before.segment.fullContent === after.segment.fullContent &&
    before.segment.innerContent === after.segment.innerContent,
);

const SHOWN_PROPERTIES = [
  "index",
  "finalized",
  "hasSegmentAfter",
  "revealRateMultiplier",
  "revealPlaysOut",
  "hasTerminalCommandExecuted",
] as const;

type RevealedTextProps = Omit<MarkdownTextSegmentProps, "segment"> & { text: string; finalized: boolean };

function RevealedText({ text, finalized, index, hasSegmentAfter = false, ...props }: RevealedTextProps) {
  const { revealPlaysOut = false, revealRateMultiplier } = props;
  const frontier = useRevealFrontier();
  const wasGrowing = useRef(!finalized);
  const [isSkipped, setSkipped] = useState(false);
  const [isPlayedOut, setPlayedOut] = useState(false);
  const isGrowing = !finalized || (revealPlaysOut && wasGrowing.current && !isPlayedOut);
  const isInSight = useContext(RevealEnabledContext);
  const isCalm = usePrefersReducedMotion();

  const visible = useStreamingReveal(text, {
    enabled: isGrowing && isInSight && !isCalm,
    finalized: isSkipped,
    sprint: hasSegmentAfter,
    rateMultiplier: revealRateMultiplier,
    textComplete: finalized,
    onDrainingChange: (isDraining) => (isDraining ? frontier.claim(index) : frontier.release(index)),
  });
  const isShort = visible.length < text.length;

  useEffect(() => {
    if (finalized) return;
    setSkipped(false);
    setPlayedOut(false);
  }, [finalized]);
  useEffect(() => {
    if (finalized && !isShort) setPlayedOut(true);
  }, [finalized, isShort]);
  useEffect(() => {
    if (!revealPlaysOut || !isGrowing) return;
    const skip = () => setSkipped(true);
    window.addEventListener(REVEAL_SKIP_EVENT, skip);
    return () => window.removeEventListener(REVEAL_SKIP_EVENT, skip);
  }, [revealPlaysOut, isGrowing]);
  const isPlaying = revealPlaysOut && isGrowing && isShort;
  useEffect(() => (isPlaying ? streamingRevealTracker.begin() : undefined), [isPlaying]);

  return <MarkdownBody text={visible} isGrowing={isGrowing} />;
}

/** A paragraph that never ends isn't worth parsing thirty times a second. */
const LONGEST_PARSED_TAIL = 2000;

/** Its pieces stay in place when the text is finished, so that nothing is drawn anew. */
function MarkdownBody({ text, isGrowing }: { text: string; isGrowing: boolean }) {
  const segment = useContext(SegmentContext);
  const tailSegment = useMemo(() => ({ ...segment, finalized: false }), [segment]);
  const hasGrown = useRef(false);
  hasGrown.current ||= isGrowing;
  const { pieces, tail, isCode } = useMemo(() => {
    if (isGrowing) return splitGrowingMarkdown(text);
    return { pieces: (hasGrown.current ? splitGrownMarkdown : splitMarkdown)(text), tail: "", isCode: false };
  }, [text, isGrowing]);
  const isPlain = !isCode && tail.length > LONGEST_PARSED_TAIL;
  // One list, so that the tail keeps its elements when it becomes a piece.
  return (tail.trim() ? [...pieces, tail] : pieces).map((piece, place) => {
    const isTail = place === pieces.length;
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: the text is cut at the same places each time
      <SegmentContext key={place} value={isTail ? tailSegment : segment}>
        {isTail && isPlain ? <p className="growing-text">{piece}</p> : <MarkdownPiece text={piece} />}
      </SegmentContext>
    );
  });
}
