/*
 * Turns the shared motion tokens into enter and exit animations for a dialog and its backdrop,
 * with no movement under reduced motion.
 */
import { motionTokens } from "./motionTokens";

type Motion = [keyframes: Keyframe[], timing: KeyframeAnimationOptions];

const { duration, easing, reducedMotion: reduced } = motionTokens;
const curve = (points: readonly number[]) => `cubic-bezier(${points})`;
/**
 * Without an end keyframe, the browser animates to the element's own style.
 */
const appear = (from: Keyframe, timing: KeyframeAnimationOptions): Motion => [
  [{ ...from, offset: 0 }],
  timing,
];
/**
 * The fill holds the end state, or the element would jump back until it's removed.
 */
const vanish = (to: Keyframe, timing: KeyframeAnimationOptions): Motion => [
  [to],
  { ...timing, fill: "forwards" },
];
const FADE = { enter: appear({ opacity: 0 }, reduced), exit: vanish({ opacity: 0 }, reduced) };
const RISE = {
  enter: appear({ translate: "0 24px" }, { duration: duration.smooth, easing: curve(easing.emphasized) }),
  exit: vanish({ translate: "0 16px" }, { duration: duration.quick, easing: curve(easing.accelerate) }),
};

/** A dialog's animation, as arguments for `Element.animate`. The backdrop fades with the dialog in it. */
export const getModalMotionVariants = (reducedMotion: boolean) => ({
  backdrop: FADE,
  modal: reducedMotion ? undefined : RISE,
});
