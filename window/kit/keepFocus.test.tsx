// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { useState } from "react";
import { createPortal } from "react-dom";
import { afterEach, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { keepFocus } from "./keepFocus";

// Installed once for all tests, because its window listeners are never removed. What it remembers
// about earlier presses also carries over from test to test.
beforeAll(keepFocus);
// The fake clock also drives `Date.now()`, which the settling time is measured with.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

function Rows() {
  const [rows, setRows] = useState(["a", "b", "c"]);
  return (
    <>
      <button type="button">Add</button>
      <ul>
        {rows.map((row) => (
          <li key={row}>
            <button type="button" onClick={() => setRows(rows.filter((other) => other !== row))}>
              {row}
            </button>
          </li>
        ))}
      </ul>
    </>
  );
}

/**
 * A simulated Enter doesn't click by itself, so both events are sent, the key first while the
 * button still exists. After the first press, 200 ms include the check at 120 ms but not the one
 * at 400.
 */
const press = (name: string) => {
  const button = screen.getByText(name);
  button.focus();
  fireEvent.keyDown(button, { key: "Enter" });
  fireEvent.click(button);
  vi.advanceTimersByTime(200);
  return document.activeElement?.textContent;
};

it("passes the focus to what stands in the place of a pressed control, else to what stood before it", () => {
  render(<Rows />);
  // The presses run in order on the rows that are left: c follows b, but nothing follows c, so a
  // is next.
  expect([press("b"), press("c"), press("a")]).toEqual(["c", "a", "Add"]);
});

function RowsWithQuestion() {
  const [rows, setRows] = useState(["a", "b", "c"]);
  const [asked, setAsked] = useState<string>();
  // Both changes are drawn together, so the row and the question vanish at once.
  const remove = () => {
    setRows(rows.filter((row) => row !== asked));
    setAsked(undefined);
  };
  return (
    <>
      <ul>
        {rows.map((row) => (
          <li key={row}>
            <button type="button">Send</button>
            <button type="button" data-testid={row} onClick={() => setAsked(row)}>
              Remove
            </button>
          </li>
        ))}
      </ul>
      {asked &&
        createPortal(
          <button type="button" data-testid="yes" onClick={remove}>
            Remove
          </button>,
          document.body,
        )}
    </>
  );
}

it("leads from a question about a row that went to the same control of the next row", () => {
  render(<RowsWithQuestion />);
  for (const id of ["b", "yes"]) {
    const button = screen.getByTestId(id);
    button.focus();
    fireEvent.keyDown(button, { key: "Enter" });
    fireEvent.click(button);
    vi.advanceTimersByTime(200);
  }
  // The question's button sits directly in the body and has no surroundings to search, so those of
  // b are used. The first control after row a is Send of c, and the matching text then picks
  // Remove.
  expect(document.activeElement).toBe(screen.getByTestId("c"));
  // `fireEvent` returns false when the event's default was prevented.
  const again = () => fireEvent.keyDown(screen.getByTestId("c"), { key: "Enter" });
  // The second half of a double press was meant for the row before.
  expect(again()).toBe(false);
  // The focus moved 80 ms before the first try; now it's 580 ms, beyond the limit of 400.
  vi.advanceTimersByTime(500);
  expect(again()).toBe(true);
});

it("leaves alone who went elsewhere, and a field that was left", () => {
  render(
    <>
      <input onKeyDown={({ currentTarget }) => currentTarget.blur()} />
      <Rows />
    </>,
  );
  const field = screen.getByRole("textbox");
  field.focus();
  fireEvent.keyDown(field, { key: "Escape" });
  // Long enough for the last check, at 2500 ms.
  vi.advanceTimersByTime(3000);
  expect(document.activeElement).toBe(document.body);
});
