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
  fireEvent.pointerDown(dialog);
  fireEvent.click(dialog);
  fireEvent.pointerDown(dialog);
  fireEvent.click(dimmed);
  expect(onCancel).not.toHaveBeenCalled();
  fireEvent.pointerDown(dimmed);
  fireEvent.click(dimmed);
  expect(onCancel).toHaveBeenCalledTimes(1);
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
  const [first, last] = screen.getAllByRole("button");
  last.focus();
  fireEvent.keyDown(last, { key: "Tab" });
  expect(document.activeElement).toBe(first);
  fireEvent.keyDown(first, { key: "Tab", shiftKey: true });
  expect(document.activeElement).toBe(last);
});

function Chat() {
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
  opener.focus();
  fireEvent.click(opener);
  fireEvent.click(screen.getByText("Delete"));
  expect(document.activeElement).toBe(screen.getByText("Cancel"));
  fireEvent.keyDown(screen.getByText("Cancel"), { key: "Escape" });
  expect(document.activeElement).toBe(opener);
});
