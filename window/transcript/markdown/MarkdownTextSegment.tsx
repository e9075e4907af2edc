import { memo, useContext, useEffect, useMemo, useRef, useState } from "react";
import { usePrefersReducedMotion } from "../../kit";
import { useChatId } from "../chatContext/chatId";
import { RevealEnabledContext } from "../reveal/revealEnabled";
import { useRevealFrontier } from "../reveal/revealFrontier";
import { REVEAL_SKIP_EVENT, streamingRevealTracker } from "../reveal/streamingRevealTracker";
import { useStreamingReveal } from "../reveal/useStreamingReveal";
import { DefinitionFinder, type Definitions, DefinitionsContext, toDefinitions } from "./definitions";
import { MarkdownPiece } from "./MarkdownPiece";
import { readOpenCode } from "./openCode";
import { MarkdownSplitter } from "./splitMarkdown";
import { TextContext, type TextDetails } from "./textContext";
import { useUnhurried } from "./useUnhurried";

export interface MarkdownTextSegmentProps extends Omit<TextDetails, "isCut"> {
  text: string;
  /** the link targets and notes of the whole reply, if the text is a part of one */
  definitions?: Definitions;
  /** the segment's position in the reply */
  index?: number;
  /** the text is complete */
  finalized?: boolean;
  /** the reply continues after this text */
  hasSegmentAfter?: boolean;
  revealRateMultiplier?: number;
  /** when the text is complete, the rest still appears word by word instead of at once */
  revealPlaysOut?: boolean;
}

/** Markdown text that may still be growing. */
export const MarkdownTextSegment = memo((props: MarkdownTextSegmentProps) => {
  const { text, finalized = false, commands, onReplaceCode } = props;
  const details = useMemo(() => ({ commands, onReplaceCode }), [commands, onReplaceCode]);
  const { definitions } = props;
  const [finder] = useState(() => new DefinitionFinder());
  const lines = definitions ? undefined : finder.find(text, !finalized);
  const known = useMemo(() => definitions ?? toDefinitions(lines ?? []), [definitions, lines]);
  return (
    <DefinitionsContext value={known}>
      <TextContext value={details}>
        <RevealedText {...props} finalized={finalized} />
      </TextContext>
    </DefinitionsContext>
  );
});

type RevealedTextProps = MarkdownTextSegmentProps & { finalized: boolean };

function RevealedText({ text, finalized, index = 0, hasSegmentAfter = false, ...props }: RevealedTextProps) {
  const { revealPlaysOut = false, revealRateMultiplier } = props;
  const chatId = useChatId();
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
    const skip = ({ detail }: WindowEventMap[typeof REVEAL_SKIP_EVENT]) =>
      detail.chatId === chatId && setSkipped(true);
    window.addEventListener(REVEAL_SKIP_EVENT, skip);
    return () => window.removeEventListener(REVEAL_SKIP_EVENT, skip);
  }, [revealPlaysOut, isGrowing, chatId]);
  const isPlaying = revealPlaysOut && isGrowing && isShort;
  useEffect(() => (isPlaying ? streamingRevealTracker.begin(chatId) : undefined), [isPlaying, chatId]);

  // If the reply continues after this text, the text is complete.
  const isCut = isGrowing && (isShort || !hasSegmentAfter);
  return <MarkdownBody text={visible} isGrowing={isGrowing} isCut={isCut} />;
}

/** Up to this length, a block that is still growing is parsed again with every change. */
const READ_AT_ONCE = 3000;
/** For longer blocks: ms between two parses per 1000 characters, so that parsing takes a fixed share of time. */
const WAIT = 50;

interface MarkdownBodyProps {
  text: string;
  isGrowing: boolean;
  /** the text isn't complete, and may end in the middle of a block */
  isCut: boolean;
}

/** Draws a text in pieces. The same pieces remain when the text is complete, so that nothing is drawn again. */
function MarkdownBody({ text, isGrowing, isCut }: MarkdownBodyProps) {
  const details = useContext(TextContext);
  const lastDetails = useMemo(() => ({ ...details, isCut }), [details, isCut]);
  const [splitter] = useState(() => new MarkdownSplitter(isGrowing ? 1 : undefined));
  const lastLength = useRef(0);
  const wait = isGrowing && lastLength.current > READ_AT_ONCE ? (lastLength.current / 1000) * WAIT : 0;
  const shown = useUnhurried(text, wait);
  const pieces = useMemo(() => splitter.split(shown), [splitter, shown]);
  const last = pieces.at(-1) ?? "";
  lastLength.current = isCut && readOpenCode(last) ? 0 : last.length;
  return Array.from({ length: Math.ceil(pieces.length / RUN_LENGTH) }, (_, place) => {
    const end = (place + 1) * RUN_LENGTH;
    return (
      <PieceRun
        // biome-ignore lint/suspicious/noArrayIndexKey: the text is cut at the same places each time
        key={place}
        start={place * RUN_LENGTH}
        pieces={pieces.slice(place * RUN_LENGTH, end)}
        details={details}
        lastDetails={end < pieces.length ? details : lastDetails}
      />
    );
  });
}

const RUN_LENGTH = 50;

interface PieceRunProps {
  /** the number of the first piece */
  start: number;
  pieces: readonly string[];
  details: TextDetails;
  lastDetails: TextDetails;
}

/** A run of neighbouring pieces. With runs, a new word in a long text doesn't mean comparing all pieces. */
const PieceRun = memo(
  ({ start, pieces, details, lastDetails }: PieceRunProps) =>
    pieces.map((piece, place) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: as above
      <TextContext key={place} value={place === pieces.length - 1 ? lastDetails : details}>
        <MarkdownPiece text={piece} place={start + place} />
      </TextContext>
    )),
  (before, after) =>
    before.details === after.details &&
    before.lastDetails === after.lastDetails &&
    before.pieces.length === after.pieces.length &&
    before.pieces.every((piece, place) => piece === after.pieces[place]),
);
