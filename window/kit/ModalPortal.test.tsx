// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { useState } from "react";
import { afterEach, expect, test, vi } from "vitest";
import { Button } from "./Button";
import { Menu } from "./Menu";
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
  // Pressed and released inside: the event bubbles to the overlay, but its target is the dialog,
  // so it doesn't count.
  fireEvent.pointerDown(dialog);
  fireEvent.click(dialog);
  // A drag out of the dialog, as when selecting text: the click hits the dimmed area, but the
  // press began inside.
  fireEvent.pointerDown(dialog);
  fireEvent.click(dimmed);
  expect(onCancel).not.toHaveBeenCalled();
  fireEvent.pointerDown(dimmed);
  fireEvent.click(dimmed);
  expect(onCancel).toHaveBeenCalledTimes(1);
  // One more call, not two: the portal's second key listener ignores events whose target isn't the
  // body.
  fireEvent.keyDown(dialog, { key: "Escape" });
  expect(onCancel).toHaveBeenCalledTimes(2);
});

test("a click outside the dialog doesn't cost what was typed into it", () => {
  const onCancel = vi.fn();
  render(
    <ModalPortal onCancel={onCancel} data-testid="dimmed">
      <textarea />
    </ModalPortal>,
  );
  // The input event bubbles to the overlay, which notes that a textarea was edited and from then
  // on ignores presses outside.
  fireEvent.input(screen.getByRole("textbox"), { target: { value: "Summer party" } });
  fireEvent.pointerDown(screen.getByTestId("dimmed"));
  fireEvent.click(screen.getByTestId("dimmed"));
  expect(onCancel).not.toHaveBeenCalled();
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
  // The third button is disabled, so the focus has to wrap from Last to First without stopping
  // there.
  const [first, last] = screen.getAllByRole("button");
  last.focus();
  // A simulated key has no default action, so the focus can move here only through the dialog's
  // own handler.
  fireEvent.keyDown(last, { key: "Tab" });
  expect(document.activeElement).toBe(first);
  fireEvent.keyDown(first, { key: "Tab", shiftKey: true });
  expect(document.activeElement).toBe(last);
});

function Chat() {
  // One state for both, so the dialog replaces the menu. Choosing Delete calls onSelect and then
  // onClose, which therefore clears the state only if it is still "menu".
  const [shown, show] = useState<"menu" | "dialog">();
  return (
    <>
      <button type="button" onClick={() => show("menu")}>
        More
      </button>
      {shown === "menu" && (
        <Menu
          anchorRect={new DOMRect()}
          ariaLabel="More"
          onClose={() => show((now) => (now === "menu" ? undefined : now))}
          items={[{ id: "delete", label: "Delete", onSelect: () => show("dialog") }]}
        />
      )}
      {shown === "dialog" && (
        <ModalPortal onCancel={() => show(undefined)}>
          <Button autoFocus>Cancel</Button>
        </ModalPortal>
      )}
    </>
  );
}

test("a dialog opened from a menu focuses its safe button, then gives the focus back to the menu's opener", () => {
  render(<Chat />);
  const opener = screen.getByText("More");
  // A simulated click doesn't move the focus, so the opener gets it by hand; otherwise there would
  // be nothing to return to.
  opener.focus();
  fireEvent.click(opener);
  fireEvent.click(screen.getByText("Delete"));
  expect(document.activeElement).toBe(screen.getByText("Cancel"));
  fireEvent.keyDown(screen.getByText("Cancel"), { key: "Escape" });
  expect(document.activeElement).toBe(opener);
});

/**
 * Yes removes the inner dialog and the Delete button in the same update, so the control that
 * opened the inner dialog can't get the focus back.
 */
function Rows({ onCancel }: { onCancel(): void }) {
  const [row, setRow] = useState<"shown" | "asked" | "gone">("shown");
  return (
    <ModalPortal onCancel={onCancel} data-testid="rows">
      {row !== "gone" && <Button onClick={() => setRow("asked")}>Delete</Button>}
      {row === "asked" && (
        <ModalPortal>
          <Button onClick={() => setRow("gone")}>Yes</Button>
        </ModalPortal>
      )}
    </ModalPortal>
  );
}

test("a dialog keeps the keyboard when the control that had the focus is gone", () => {
  const [under, over] = [vi.fn(), vi.fn()];
  // A second open dialog that listens to the same keys, to show that it leaves them to the one
  // that had the focus.
  render(<ModalPortal onCancel={under} />);
  render(<Rows onCancel={over} />);
  render(<Button>Behind</Button>);
  const rows = screen.getByTestId("rows");
  screen.getByText("Delete").focus();
  fireEvent.click(screen.getByText("Delete"));
  fireEvent.click(screen.getByText("Yes"));
  expect(document.activeElement).toBe(rows);

  // Now the page has the focus. Blurring sends no focusin event, so the dialog still counts as the
  // last one that had it.
  rows.blur();
  fireEvent.keyDown(document.body, { key: "Escape" });
  // The lower dialog stays silent because the focus on Delete, outside of it, cleared its
  // hadFocus.
  expect([under.mock.calls.length, over.mock.calls.length]).toEqual([0, 1]);
  fireEvent.keyDown(document.body, { key: "Tab" });
  // Stands for the browser's own move after Tab. The portal remembered the key and pulls the focus
  // back to its overlay.
  screen.getByText("Behind").focus();
  expect(document.activeElement).toBe(rows);
});
