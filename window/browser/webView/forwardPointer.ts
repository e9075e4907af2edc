/*
 * Translates mouse events on the picture into input messages for the page. Positions are sent as
 * fractions of the picture, so the page's size needn't be known here. Each press is also handed to
 * `onPress`, which lets the caller move the focus. All listeners end with the given `signal`.
 */
import type { WebViewInput } from "../../../contract";
import type { RemoteWebView } from "./RemoteWebView";

/**
 * In the order of `MouseEvent.button`, which serves as the index: 0 is left, 1 middle and 2 right.
 */
const BUTTONS = ["left", "middle", "right"] as const;
const BACK_BUTTON = 3;
const FORWARD_BUTTON = 4;
const LINE_PX = 40;

/**
 * One bit for each key, so Ctrl+Shift gives 2 + 8 = 10. The keyboard events use the same encoding.
 */
export const modifiersOf = (event: MouseEvent | KeyboardEvent): number =>
  Number(event.altKey) + Number(event.ctrlKey) * 2 + Number(event.metaKey) * 4 + Number(event.shiftKey) * 8;

/** Sends pointer events over the picture to the page. At most one move is reported for each frame. */
export function forwardPointer(
  canvas: HTMLElement,
  view: RemoteWebView,
  onPress: (event: MouseEvent) => void,
  signal: AbortSignal,
): void {
  // During a captured drag, the fractions can be below 0 or above 1.
  function placeOf(event: MouseEvent) {
    const { left, top, width, height } = canvas.getBoundingClientRect();
    return {
      x: (event.clientX - left) / width,
      y: (event.clientY - top) / height,
      modifiers: modifiersOf(event),
    };
  }
  const send = (
    type: Extract<WebViewInput, { buttons: number }>["type"],
    event: MouseEvent,
    button: (typeof BUTTONS)[number] | "none",
  ) => view.send({ type, button, buttons: event.buttons, clickCount: event.detail, ...placeOf(event) });
  const listen = <Type extends keyof HTMLElementEventMap>(
    type: Type,
    listener: (event: HTMLElementEventMap[Type]) => void,
  ) => canvas.addEventListener(type, listener, { signal, passive: false });

  // Captures the pointer, so that a drag continues outside the picture.
  listen("pointerdown", ({ pointerId }) => canvas.setPointerCapture(pointerId));
  listen("mousedown", (event) => {
    // The default action of a press would take the focus away from the field that `onPress`
    // focuses.
    event.preventDefault();
    onPress(event);
    if (event.button < BUTTONS.length) send("mousePressed", event, BUTTONS[event.button]);
  });
  listen("mouseup", (event) => {
    // The mouse's back and forward buttons would otherwise navigate the window itself.
    event.preventDefault();
    if (event.button === BACK_BUTTON) view.goBack();
    else if (event.button === FORWARD_BUTTON) view.goForward();
    else send("mouseReleased", event, BUTTONS[event.button]);
  });
  // Bit 1 of `buttons` is the left button. A drag with another button is sent as "none", but
  // `buttons` still tells which one is held.
  listen("mousemove", (event) => send("mouseMoved", event, event.buttons & 1 ? "left" : "none"));
  listen("mouseleave", (event) => send("mouseMoved", event, "none"));
  listen("contextmenu", (event) => event.preventDefault());
  listen("wheel", (event) => {
    event.preventDefault();
    // Wheel events that count in lines or pages are scaled: 3 lines become 120 pixels.
    const unit = event.deltaMode === WheelEvent.DOM_DELTA_PIXEL ? 1 : LINE_PX;
    view.send({
      type: "mouseWheel",
      deltaX: event.deltaX * unit,
      deltaY: event.deltaY * unit,
      ...placeOf(event),
    });
  });
}
