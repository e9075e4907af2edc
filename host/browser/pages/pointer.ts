import type { Protocol } from "devtools-protocol";
import type { WebPage } from "./webPage";

const TOUCHES = { mousePressed: "touchStart", mouseMoved: "touchMove", mouseReleased: "touchEnd" } as const;

/** Sends a mouse event to a page, or a touch if the page is shown as on a phone or tablet. */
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
