// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import type { ComponentProps } from "react";
import { afterEach, beforeAll, beforeEach, expect, it } from "vitest";
import { ignoreStrayClicks } from "./strayClicks";

/**
 * Names of what the clicks have set off, in order. The handlers look the variable up when they
 * run, so they push to the array that `beforeEach` or the test itself has put there last.
 */
let done: string[];
// Once is enough, since the listeners sit on `window` and `cleanup` leaves them there. The click
// they remember outlives a test too, so a scenario has to begin with a click of count 1.
beforeAll(ignoreStrayClicks);
beforeEach(() => {
  done = [];
});
afterEach(cleanup);

/**
 * `props` comes after the defaults, so a test can replace `onClick`. Without children, the button
 * shows its name.
 */
const Button = ({ name, ...props }: ComponentProps<"button">) => (
  <button type="button" onClick={() => done.push(`${name}`)} {...props}>
    {props.children ?? name}
  </button>
);

/**
 * Another name is another key, so React replaces the element instead of updating it.
 */
const text = (name: string) => <Button key={name} name={name} />;
/**
 * Without text, the look falls back to the markup of the icon, which is the same for each file.
 * Only the element differs, and `data-serial-clicks` allows that.
 */
const cross = (file: string) => (
  <Button key={file} name={file} aria-label={`Close ${file}`} data-serial-clicks>
    <svg />
  </Button>
);
/**
 * The look is "null Remove" in each row, so only the change of the element can stop the second
 * click.
 */
const remove = (row: string) => (
  <Button key={row} name={row}>
    Remove
  </Button>
);
/**
 * Without a key, React keeps the element. The look goes from "false Models" to "true Models", and
 * that alone stops the second click.
 */
const list = (name: string, isOpen: boolean) => (
  <Button name={name} aria-expanded={isOpen}>
    Models
  </Button>
);
/**
 * The mark would stop a second click even if the element stayed the same.
 */
const resend = (name: string) => (
  <Button key={name} name={name} data-single-click>
    Resend
  </Button>
);

/** Clicks where the first element of each step is, which the click before may have replaced. */
function clickThrough(...steps: React.ReactElement[]): string[] {
  // Starts with a placeholder, so that the first step is put in by `rerender` like the later ones.
  const { rerender } = render(<i />);
  for (const [place, step] of steps.entries()) {
    rerender(step);
    // `queryByRole` gives null if there's no button, but throws if there are several, so a step
    // may hold one at most.
    const target = screen.queryByRole("button") ?? screen.getByTestId("place");
    // `detail` is the browser's count of fast clicks: places 0, 1 and 2 become the counts 1, 2 and
    // 3. Only count 1 sets what is remembered.
    fireEvent.click(target, { detail: place + 1 });
  }
  return done;
}

it.each([
  ["commit without pushing", [text("Commit"), text("Push"), text("Push")], ["Commit"]],
  ["close one file after the other", [cross("a"), cross("b"), cross("c")], ["a", "b", "c"]],
  ["remove one row only", [remove("a"), remove("b"), remove("c")], ["a"]],
  ["leave a list open", [list("open", false), list("close", true)], ["open"]],
  ["do once what is marked so", [resend("first"), resend("second")], ["first"]],
])("fast clicks at one place %s", (_, steps, expected) => {
  expect(clickThrough(...steps)).toEqual(expected);
});

it("a double click answers one question only, and doesn't close what it has opened", () => {
  const question = (id: number) => (
    <div key={id} data-asks>
      <Button name="Yes" />
    </div>
  );
  // The three buttons look the same, but the second and third click fall in a `data-asks` element.
  expect(clickThrough(question(1), question(2), question(3))).toEqual(["Yes"]);
  done = [];
  const backdrop = (
    // biome-ignore lint/a11y/noStaticElementInteractions: stands for the area around a dialog
    // biome-ignore lint/a11y/useKeyWithClickEvents: as above
    <div data-testid="place" onClick={() => done.push("closed")} />
  );
  // A "Yes" button left in the document would be found in place of the backdrop.
  cleanup();
  expect(clickThrough(<Button name="Discard" />, backdrop)).toEqual(["Discard"]);
});

it("a double click selects no text of what it has opened, but selects a word elsewhere", () => {
  // Returns what `fireEvent` does: false if a listener has called `preventDefault`, which keeps
  // the browser from selecting text.
  const pressTwice = (before: React.ReactElement) => {
    const { rerender } = render(before);
    fireEvent.click(screen.queryByRole("button") ?? screen.getByText("A page"), { detail: 1 });
    rerender(<p>A page</p>);
    return fireEvent.mouseDown(screen.getByText("A page"), { detail: 2 });
  };
  expect(pressTwice(<Button name="Review" />)).toBe(false);
  cleanup();
  // The first click hits no control, so nothing is remembered and the second press passes.
  expect(pressTwice(<p>A page</p>)).toBe(true);
});

it("a double click on what has gone by then does nothing to what is in its place", () => {
  const { rerender } = render(<Button name="Revert" />);
  fireEvent.click(screen.getByRole("button"), { detail: 1 });
  // It stands for a changed line, which opens its file.
  rerender(<p onDoubleClick={() => done.push("opened")}>A line</p>);
  // A line isn't a control and has no look, which differs from the remembered "null Revert".
  fireEvent.doubleClick(screen.getByText("A line"), { detail: 2 });
  // This button handles double clicks, but it isn't the element of the first click, so it gets no
  // exception.
  rerender(<Button name="Group" onDoubleClick={() => done.push("renamed")} />);
  fireEvent.doubleClick(screen.getByText("Group"), { detail: 2 });
  expect(done).toEqual(["Revert"]);
});

it("a slow double click still reaches a control that its first click has changed", () => {
  // There's no key, so both states share one element. The look changes, yet a double click passes
  // because its control is the remembered one.
  const group = (isOpen: boolean) => (
    <Button name="toggled" aria-expanded={isOpen} onDoubleClick={() => done.push("renamed")}>
      Group
    </Button>
  );
  const { rerender } = render(group(true));
  fireEvent.click(screen.getByRole("button"), { detail: 1 });
  rerender(group(false));
  fireEvent.doubleClick(screen.getByRole("button"), { detail: 2 });
  expect(done).toEqual(["toggled", "renamed"]);
});

it("leaves double clicks elsewhere and the keyboard alone", () => {
  const text = (
    // biome-ignore lint/a11y/useKeyWithClickEvents: stands for any part of the page
    <p data-testid="place" onClick={() => done.push("text")} />
  );
  expect(clickThrough(text, text)).toEqual(["text", "text"]);
  render(<Button name="Push" />);
  // Without `detail` the count is 0, as for a click by keyboard, which the listener lets through
  // at once.
  fireEvent.click(screen.getByText("Push"));
  expect(done.at(-1)).toBe("Push");
});
