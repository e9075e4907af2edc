// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, beforeAll, beforeEach, expect, it } from "vitest";
import { ignoreStrayClicks } from "./strayClicks";

let done: string[];
beforeAll(ignoreStrayClicks);
beforeEach(() => {
  done = [];
});
afterEach(cleanup);

const Button = ({ name }: { name: string }) => (
  <button type="button" onClick={() => done.push(name)}>
    {name}
  </button>
);

/** Clicks where the first element of each step is, which the click before may have replaced. */
function clickThrough(...steps: React.ReactElement[]): string[] {
  const { rerender } = render(<i />);
  for (const [place, step] of steps.entries()) {
    rerender(step);
    const target = screen.queryByRole("button") ?? screen.getByTestId("place");
    fireEvent.click(target, { detail: place + 1 });
  }
  return done;
}

it.each([
  ["commits without pushing", ["Commit", "Push"], ["Commit"]],
  ["goes on with the third click", ["Commit", "Push", "Push"], ["Commit", "Push"]],
  ["closes one after the other", ["Close", "Close", "Close"], ["Close", "Close", "Close"]],
])("a double click %s", (_, names, expected) => {
  expect(clickThrough(...names.map((name) => <Button key={name + Math.random()} name={name} />))).toEqual(
    expected,
  );
});

it("a double click answers one question only, and doesn't close what it has opened", () => {
  const question = (id: number) => (
    <div key={id} data-asks>
      <Button name="Yes" />
    </div>
  );
  expect(clickThrough(question(1), question(2), question(3))).toEqual(["Yes"]);
  done = [];
  const backdrop = (
    // biome-ignore lint/a11y/noStaticElementInteractions: stands for the area around a dialog
    // biome-ignore lint/a11y/useKeyWithClickEvents: as above
    <div data-testid="place" onClick={() => done.push("closed")} />
  );
  cleanup();
  expect(clickThrough(<Button name="Discard" />, backdrop)).toEqual(["Discard"]);
});

it("leaves double clicks elsewhere and the keyboard alone", () => {
  const text = (
    // biome-ignore lint/a11y/useKeyWithClickEvents: stands for any part of the page
    <p data-testid="place" onClick={() => done.push("text")} />
  );
  expect(clickThrough(text, text)).toEqual(["text", "text"]);
  render(<Button name="Push" />);
  fireEvent.click(screen.getByText("Push"));
  expect(done.at(-1)).toBe("Push");
});
