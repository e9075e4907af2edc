/*
 * Clips the panel between the card's rectangle and its full size and fades the backdrop whenever
 * `isOpen` changes. The caller must keep the overlay mounted while the result is true, or closing
 * has nothing to animate. Without a card, or with reduced motion, it switches at once.
 */
import { type RefObject, useLayoutEffect, useRef, useState } from "react";
import { usePrefersReducedMotion } from "../../kit";

const CLIP_MS = 120;
const BACKDROP_MS = 200;
const CARD = '[data-testid="dag-plan-card"], [data-testid="dag-completion-summary"]';
const NO_BACKDROP = { backgroundColor: "transparent", backdropFilter: "none" };

/** Animates the overlay's panel out of the plan's card and back into it. Returns whether the panel is still visible. */
export function useGrowFromCard(overlayRef: RefObject<HTMLElement | null>, isOpen: boolean): boolean {
  const [isVisible, setVisible] = useState(isOpen);
  const wasOpen = useRef(isOpen);
  const isStill = usePrefersReducedMotion();

  useLayoutEffect(() => {
    // Skips the mount and runs caused by other dependencies.
    if (wasOpen.current === isOpen) return;
    wasOpen.current = isOpen;
    const overlay = overlayRef.current;
    const panel = overlay?.firstElementChild;
    const card = overlay?.parentElement?.querySelector(CARD)?.getBoundingClientRect();
    if (isOpen || isStill || !card) setVisible(isOpen);
    if (isStill || !overlay || !panel || !card) return;

    const { top, right, bottom, left } = panel.getBoundingClientRect();
    // In CSS order: top, right, bottom, left. A card 300px below the panel's top gives 300; where
    // it sticks out, the negative inset becomes 0 below.
    const insets = [card.top - top, right - card.right, bottom - card.bottom, card.left - left];
    const clips = [
      `inset(${insets.map((inset) => `${Math.max(0, inset)}px`).join(" ")} round 12px)`,
      "inset(0 round 12px)",
    ];
    const animations = isOpen
      ? [
          panel.animate({ clipPath: clips }, { duration: CLIP_MS, easing: "cubic-bezier(0.22, 1, 0.36, 1)" }),
          overlay.animate([{ ...NO_BACKDROP, offset: 0 }], {
            delay: CLIP_MS,
            duration: BACKDROP_MS,
            fill: "backwards",
          }),
        ]
      : [
          panel.animate(
            { clipPath: clips.toReversed() },
            { duration: CLIP_MS, easing: "cubic-bezier(0.4, 0, 1, 1)", fill: "forwards" },
          ),
          overlay.animate([NO_BACKDROP], { duration: CLIP_MS, fill: "forwards" }),
        ];
    // On closing, `forwards` holds the clipped state until this hides the panel.
    const timer = setTimeout(() => setVisible(isOpen), CLIP_MS);
    return () => {
      clearTimeout(timer);
      for (const animation of animations) animation.cancel();
    };
  }, [overlayRef, isOpen, isStill]);

  // `isOpen` makes the overlay render before the effect needs its elements.
  return isOpen || isVisible;
}
