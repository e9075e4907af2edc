import { useEffect, useRef } from "react";
import { usePrefersReducedMotion } from "../../kit";
import { renderBreathingAscii } from "./renderBreathingAscii";

/** Calls `draw` in every frame until the returned function is called. */
export function everyFrame(draw: (time: number) => void): () => void {
  let frame = requestAnimationFrame(function next(time) {
    frame = requestAnimationFrame(next);
    draw(time);
  });
  return () => cancelAnimationFrame(frame);
}

/** Removes margins that are blank at every angle, so that they don't have to be laid out in each frame. */
const withoutMargins = (picture: string) => picture.replace(/^ {44}| {44}$/gm, "");

/** `step` is the angle between two frames, of which there are thirty a second. */
export function TurningLogo({ step, className }: { step: number; className: string }) {
  const text = useRef<HTMLPreElement>(null);
  const isStill = usePrefersReducedMotion();
  useEffect(() => {
    let angle = 0;
    let drawnAt = 0;
    const draw = () => text.current?.replaceChildren(withoutMargins(renderBreathingAscii(angle)));
    draw();
    if (isStill) return;
    return everyFrame((time) => {
      if (time - drawnAt <= 33) return;
      drawnAt = time;
      angle += step;
      draw();
    });
  }, [isStill, step]);
  return <pre ref={text} aria-hidden="true" className={className} />;
}
