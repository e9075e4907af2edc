import { type RefObject, useEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { ArrowDownIcon, ArrowUpIcon } from "../../kit";
import styles from "./answering.module.css";

interface UnseenQuestionProps {
  frame: RefObject<HTMLElement | null>;
  label: string;
  /** called when the question is scrolled out of view */
  onLost(): void;
  onShow(): void;
}

/** The place over a chat's messages where questions that are out of view are announced. */
export const UnseenQuestions = () => <div role="status" className={styles.unseen} data-unseen-questions />;

/** A button that announces a question which is scrolled out of view, and scrolls back to it. */
export function UnseenQuestion({ frame, label, onLost, onShow }: UnseenQuestionProps) {
  const [place, setPlace] = useState<"above" | "below">();
  const lost = useRef(onLost);
  lost.current = onLost;
  useEffect(() => {
    const asked = frame.current;
    const list = asked?.closest("[data-component=ChatMessages]");
    if (!asked || !list) return;
    const observer = new IntersectionObserver(
      (entries) => {
        // On a busy page several entries arrive at once; the last one is the current state.
        const { boundingClientRect: own, rootBounds, intersectionRatio } = entries[entries.length - 1];
        // A question taller than the view counts as seen while any part of it is visible.
        const fits = rootBounds !== null && own.height <= rootBounds.height;
        const isCut = fits ? intersectionRatio < 0.99 : intersectionRatio === 0;
        setPlace(isCut && rootBounds ? (own.top < rootBounds.top ? "above" : "below") : undefined);
        if (isCut) lost.current();
      },
      { root: list, threshold: [0, 0.5, 0.99, 1] },
    );
    observer.observe(asked);
    return () => observer.disconnect();
  }, [frame]);

  const area = place && frame.current?.closest("form")?.querySelector("[data-unseen-questions]");
  if (!area) return null;
  return createPortal(
    <button type="button" className={styles.lead} onClick={onShow}>
      {place === "above" ? <ArrowUpIcon size={13} /> : <ArrowDownIcon size={13} />} {label}
    </button>,
    area,
  );
}
