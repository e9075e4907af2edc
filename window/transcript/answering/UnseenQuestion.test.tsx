// @vitest-environment happy-dom
import { act, useRef } from "react";
import { createRoot } from "react-dom/client";
import { expect, it, vi } from "vitest";
import { UnseenQuestion, UnseenQuestions } from "./UnseenQuestion";

/**
 * The nesting matters: UnseenQuestion climbs from the frame to the ChatMessages element for its
 * observer root and to the form for the area its portal draws into.
 */
function Chat() {
  const frame = useRef<HTMLDivElement>(null);
  return (
    <form>
      <div data-component="ChatMessages">
        <div ref={frame}>
          <UnseenQuestion frame={frame} label="Permission required" onLost={() => {}} onShow={() => {}} />
        </div>
      </div>
      <UnseenQuestions />
    </form>
  );
}

it("announces a question by where it is now, when several places were noted at once", () => {
  let note: (places: unknown[]) => void = () => {};
  // The stub must be in place before the render, because the mount effect creates the observer. It
  // keeps the callback so that the test can deliver entries by hand.
  vi.stubGlobal(
    "IntersectionObserver",
    class {
      constructor(callback: typeof note) {
        note = callback;
      }
      observe() {}
      disconnect() {}
    },
  );
  vi.stubGlobal("IS_REACT_ACT_ENVIRONMENT", true);
  const page = document.body.appendChild(document.createElement("div"));
  const root = createRoot(page);
  act(() => root.render(<Chat />));
  const rootBounds = { top: 0, height: 600 };
  // A height of 200 fits into 600, so a ratio of 0 counts as cut off, and top 700 against 0 gives
  // "below".
  const below = { boundingClientRect: { top: 700, height: 200 }, rootBounds, intersectionRatio: 0 };
  const inView = { boundingClientRect: { top: 300, height: 200 }, rootBounds, intersectionRatio: 1 };
  act(() => note([below, inView]));
  expect(page.textContent).toBe("");
  // The same entries in reverse order now end out of view, so the button appears.
  act(() => note([inView, below]));
  expect(page.textContent).toContain("Permission required");
  act(() => root.unmount());
});
