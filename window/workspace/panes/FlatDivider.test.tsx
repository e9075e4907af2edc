// @vitest-environment happy-dom
import { fireEvent, render, screen } from "@testing-library/react";
import { useRef } from "react";
import { expect, it, vi } from "vitest";
import { usePaneLayoutStore } from "../../core";
import { FlatDivider } from "./FlatDivider";
import { layoutSplitTree } from "./splitTreeLayout";

const AREA_PX = 1000;

/**
 * Computed from the store at each call, so it includes the latest resize.
 */
const dividersNow = () => layoutSplitTree(usePaneLayoutStore.getState().rootPane).dividers;

function Dividers() {
  const area = useRef<HTMLDivElement>(null);
  // Only the subscription matters here: it renders the dividers again after a resize, so their
  // props follow the store.
  usePaneLayoutStore();
  return (
    <div ref={area}>
      {dividersNow().map((divider) => (
        <FlatDivider key={divider.splitId} {...divider} containerRef={area} />
      ))}
    </div>
  );
}

it("keeps the divider of a split within a split under the pointer, also after the pointer was too far away", () => {
  Element.prototype.setPointerCapture = () => {};
  // With a width of 0, the size of the split wouldn't be above 0 and the divider would skip each
  // resize.
  vi.spyOn(HTMLElement.prototype, "clientWidth", "get").mockReturnValue(AREA_PX);
  const { splitPane } = usePaneLayoutStore.getState();
  splitPane(splitPane("root", "vertical") ?? "", "vertical");
  const place = () => {
    // A split adds its own divider before those of its children, so index 1 is the inner one.
    const { left } = dividersNow()[1].bounds;
    return left.pct * AREA_PX + left.px;
  };
  const before = place();
  render(<Dividers />);
  const inner = screen.getAllByRole("separator")[1];
  fireEvent.pointerDown(inner, { button: 0, clientX: before });
  // The 900 takes the pointer past the end of the area. Each move counts from the pointer down, so
  // only the last one, -100, decides the final place.
  for (const moved of [50, 900, -100]) fireEvent.pointerMove(inner, { clientX: before + moved });
  expect(place()).toBeCloseTo(before - 100);
});
