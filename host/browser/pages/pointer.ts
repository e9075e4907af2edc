import type { Protocol } from "devtools-protocol";
import type { WebPage } from "./webPage";

const TOUCHES = { mousePressed: "touchStart", mouseMoved: "touchMove", mouseReleased: "touchEnd" } as const;

/** Gives a page what the mouse does. On a phone or tablet a finger does it, which is nowhere while it isn't down. */
export async function sendPointer(
  { session, isHandheld }: WebPage,
  event: Protocol.Input.DispatchMouseEventRequest,
): Promise<unknown> {
  const { type, x, y, modifiers, button, buttons } = event;
  if (!isHandheld || type === "mouseWheel" || button === "right" || button === "middle")
    return session.send("Input.dispatchMouseEvent", event);
  if (type === "mouseMoved" && !buttons) return;
  const touchPoints = type === "mouseReleased" ? [] : [{ x, y }];
  return session.send("Input.dispatchTouchEvent", { type: TOUCHES[type], touchPoints, modifiers });
}
