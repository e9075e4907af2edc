// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, it, vi } from "vitest";
import { Button } from "./Button";
import { isUserWriting, passFocusOn } from "./takeLostFocus";

afterEach(cleanup);

// The last key decides, except Shift, which leaves the remembered field as it was. "Enter" is
// longer than one character, and Ctrl makes "o" a shortcut, so both clear it.
it.each([
  ["a letter", [{ key: "a" }], true],
  ["a capital on its way", [{ key: "a" }, { key: "Shift" }], true],
  ["Enter, which opens what was found", [{ key: "a" }, { key: "Enter" }], false],
  ["a shortcut", [{ key: "a" }, { key: "o", ctrlKey: true }], false],
])("knows whether the user still writes after %s", (_, keys, isWriting) => {
  render(<input />);
  const field = screen.getByRole("textbox");
  field.focus();
  for (const key of keys) fireEvent.keyDown(field, key);
  expect(isUserWriting()).toBe(isWriting);
});

it.each([
  ["the heir when its control goes", false],
  ["nobody once the user has pressed elsewhere", true],
])("passes the focus to %s", async (_, hasPressed) => {
  // The keys let React keep the heir's element when the used button goes.
  const heir = <Button key="heir">Heir</Button>;
  const { container, rerender } = render([<Button key="used">Used</Button>, heir]);
  screen.getByText("Used").focus();
  // `passFocusOn` does nothing unless the keyboard is in use, so a key has to come first. The used
  // button must also still have the focus then.
  fireEvent.keyDown(screen.getByText("Used"), { key: "Enter" });
  passFocusOn(container, () => screen.queryByText("Heir"));
  // A press ends the watch before the button goes, so the focus falls to the body and stays there.
  if (hasPressed) fireEvent.pointerDown(document.body);
  rerender([heir]);
  // Observers are told in a microtask.
  await Promise.resolve();
  expect(document.activeElement).toBe(hasPressed ? document.body : screen.getByText("Heir"));
});

it("a busy button that keeps the focus takes no second press", () => {
  const run = vi.fn();
  render(<Button keepsFocus busy onClick={run} />);
  const button = screen.getByRole("button");
  button.focus();
  fireEvent.click(button);
  expect(document.activeElement).toBe(button);
  expect(run).not.toHaveBeenCalled();
});
