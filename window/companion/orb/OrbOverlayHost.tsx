/*
 * Places the orb on the rectangle that the store holds: the anchor during the onboarding, and the
 * flight's target once the orb is on its way to the side panel. A portal puts it directly in the
 * page's body, outside the component that measures the anchor. If the user prefers reduced motion
 * or the drawing fails, a plain disc takes the canvas's place.
 */
import { useEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { usePrefersReducedMotion, zIndexLayers } from "../../kit";
import { TurningLogo } from "../logo/TurningLogo";
import { drawOrb } from "./drawOrb";
import styles from "./OrbOverlayHost.module.css";
import { useOrbStageStore } from "./orbStageStore";

const ORB_STAGE_SIZE = 320;

/** Draws the orb where its store says. The style sheet defines how fast it moves in each stage. */
export function OrbOverlayHost({ yieldToModal }: { yieldToModal: boolean }) {
  const { stage, anchorRect, flightTarget, micState, markFlightSettled } = useOrbStageStore();
  const isStill = usePrefersReducedMotion();
  const transform = useRef("");
  useEffect(() => {
    if (stage !== "entering") return;
    // Ends the flight by time, which moves the store on to "docked" and calls `onFlightSettled`.
    // The cleanup cancels it if the stage changes earlier.
    const timer = setTimeout(markFlightSettled, isStill ? 250 : 540);
    return () => clearTimeout(timer);
  }, [stage, isStill, markFlightSettled]);

  const hasLeft = stage === "entering" || stage === "docked";
  const rect = (hasLeft && flightTarget) || anchorRect;
  if (!rect) return null;
  // Puts the centre of the stage on the centre of the rectangle, because CSS scales around the
  // centre by default. For a square of 160 at x 120, x is 120 + (160 - 320) / 2 = 40 and the scale
  // is 0.5, so the orb covers 120 to 280.
  const [x, y] = [rect.x + (rect.width - ORB_STAGE_SIZE) / 2, rect.y + (rect.height - ORB_STAGE_SIZE) / 2];
  // Both angles look the same at rest. Only the change between them can be seen, as one full turn.
  const turn = !isStill && (hasLeft || stage === "hold") ? 360 : 0;
  // While the orb fades out, it keeps its last position.
  if (stage !== "gone")
    transform.current = `translate(${x}px, ${y}px) scale(${rect.width / ORB_STAGE_SIZE}) rotate(${turn}deg)`;
  const zIndex = yieldToModal ? zIndexLayers.pageDecoration : zIndexLayers.companionOverlay + 1;
  return createPortal(
    <div
      className={styles.stage}
      data-testid="vantre-orb-stage"
      data-stage={stage}
      style={{ transform: transform.current, zIndex }}
    >
      <div className={styles.orb} data-testid="aurora-orb" data-state={micState}>
        {isStill ? <div className={styles.disc} /> : <AuroraOrb />}
      </div>
      <TurningLogo step={0.025} className={styles.logo} />
    </div>,
    document.body,
  );
}

function AuroraOrb() {
  const box = useRef<HTMLDivElement>(null);
  const [isDrawn, setDrawn] = useState(true);
  useEffect(() => {
    // A new canvas each time, because a canvas can be transferred to a worker only once.
    const canvas = document.createElement("canvas");
    // Ratios above 2 are cut to limit the pixels to draw: 1.25 gives 400, and both 2 and 3 give
    // 640.
    canvas.width = canvas.height = Math.round(ORB_STAGE_SIZE * Math.min(2, devicePixelRatio));
    canvas.dataset.testid = "aurora-orb-canvas";
    box.current?.replaceChildren(canvas);
    return drawOrb(canvas, () => setDrawn(false));
  }, []);
  return isDrawn ? <div key="canvas" ref={box} /> : <div className={styles.disc} />;
}
