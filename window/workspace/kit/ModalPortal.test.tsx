// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { Button } from "./Button";
import { ModalContent } from "./ModalElements";
import { ModalPortal } from "./ModalPortal";

afterEach(cleanup);

test("only Escape and a click that begins and ends outside the dialog cancel it", () => {
  const onCancel = vi.fn();
  render(
    <ModalPortal onCancel={onCancel} data-testid="dimmed">
      <ModalContent>
        <button type="button">First</button>
        <button type="button">Last</button>
      </ModalContent>
    </ModalPortal>,
  );
  const dimmed = screen.getByTestId("dimmed");
  const dialog = screen.getByRole("dialog");
  fireEvent.pointerDown(dialog);
  fireEvent.click(dialog);
  // A press inside that ends outside, as when selecting text by dragging, must not cancel. The
  // click's target is the dimmed area here, so only the remembered press tells the difference.
  fireEvent.pointerDown(dialog);
  fireEvent.click(dimmed);
  expect(onCancel).not.toHaveBeenCalled();
  fireEvent.pointerDown(dimmed);
  fireEvent.click(dimmed);
  expect(onCancel).toHaveBeenCalledTimes(1);
  // The key is pressed on the dialog and bubbles up to the overlay, which has the handler.
  fireEvent.keyDown(dialog, { key: "Escape" });
  expect(onCancel).toHaveBeenCalledTimes(2);
});

test("Tab stays among the controls of the dialog", () => {
  render(
    <ModalPortal>
      <button type="button">First</button>
      <button type="button">Last</button>
      <button type="button" disabled>
        Off
      </button>
    </ModalPortal>,
  );
  // The disabled third button is left out: Tab on "Last" has to skip it and wrap around to
  // "First".
  const [first, last] = screen.getAllByRole("button");
  last.focus();
  fireEvent.keyDown(last, { key: "Tab" });
  expect(document.activeElement).toBe(first);
  // Shift and Tab wrap the other way, from the first control to the last enabled one.
  fireEvent.keyDown(first, { key: "Tab", shiftKey: true });
  expect(document.activeElement).toBe(last);
});

test("the focus goes to the safe button, and back to where it was", () => {
  const opener = document.body.appendChild(document.createElement("button"));
  // The opener needs the focus before the dialog mounts, or there would be nothing to give it back
  // to.
  opener.focus();
  const { unmount } = render(
    <ModalPortal>
      <Button autoFocus>Cancel</Button>
    </ModalPortal>,
  );
  expect(document.activeElement).toBe(screen.getByText("Cancel"));
  unmount();
  expect(document.activeElement).toBe(opener);
});
