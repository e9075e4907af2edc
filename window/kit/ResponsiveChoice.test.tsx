// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { ResponsiveChoice } from "./ResponsiveChoice";

afterEach(cleanup);

const options = [
  { id: "a", label: "First" },
  { id: "b", label: "Second" },
  { id: "c", label: "Third", disabled: true },
];

function choose(props: { isCompact: boolean; value?: string; placeholder?: string }) {
  const onChange = vi.fn();
  // The component requires a value prop, even if undefined, while it's optional here, so it is
  // passed explicitly before the spread.
  render(
    <ResponsiveChoice label="Order" value={props.value} options={options} onChange={onChange} {...props} />,
  );
  return onChange;
}

test("arrow keys choose the next option side by side, but not a disabled one", () => {
  const onChange = choose({ isCompact: false, value: "a" });
  const [first, second] = screen.getAllByRole("radio");
  first.focus();
  fireEvent.keyDown(first, { key: "ArrowRight" });
  expect(document.activeElement).toBe(second);
  // The option after Second is disabled: the focus neither lands on it nor wraps around to First.
  fireEvent.keyDown(second, { key: "ArrowRight" });
  expect(document.activeElement).toBe(second);
  fireEvent.click(first);
  // "b" comes from the first arrow key and "a" from the click; the second arrow key reported
  // nothing.
  expect(onChange.mock.calls).toEqual([["b"], ["a"]]);
});

test.each([
  ["ArrowLeft", "Second"],
  ["ArrowRight", "First"],
])("with no option focused, %s begins at the end it comes from", (key, reached) => {
  render(
    <ResponsiveChoice
      isCompact={false}
      label="Order"
      value=""
      options={options.slice(0, 2)}
      onChange={() => {}}
    />,
  );
  // Sent to the group itself, so no radio is the starting point: ArrowLeft enters at the last
  // option, ArrowRight at the first.
  fireEvent.keyDown(screen.getByRole("radiogroup"), { key });
  expect(document.activeElement?.textContent).toBe(reached);
});

test("where space is short, a menu offers the same options", () => {
  const onChange = choose({ isCompact: true, value: "b" });
  fireEvent.click(screen.getByRole("button", { name: "Order: Second" }));
  expect(screen.getByRole("menuitemradio", { checked: true }).textContent).toContain("Second");
  // A disabled item returns before onSelect and onClose, so the menu is still open for the click
  // on First.
  fireEvent.click(screen.getByText("Third"));
  expect(onChange).not.toHaveBeenCalled();
  fireEvent.click(screen.getByText("First"));
  expect(onChange.mock.calls).toEqual([["a"]]);
  expect(screen.queryByRole("menu")).toBeNull();
});

test("a value that is none of the options shows the placeholder", () => {
  choose({ isCompact: true, value: "x", placeholder: "Pick one" });
  // The placeholder is visible text only; the accessible name stays the bare label, without a
  // colon and a value.
  expect(screen.getByRole("button", { name: "Order" }).textContent).toContain("Pick one");
});
