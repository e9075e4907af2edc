// @vitest-environment happy-dom
import { fireEvent, render, screen } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { SwitchSetting } from "./SwitchSetting";

// The switch gets its state from outside, so `checked` stays false until a rerender says
// otherwise.
test("a click on a switch's words turns it, unless it's disabled", () => {
  const onChange = vi.fn();
  const { rerender } = render(<SwitchSetting label="Play a sound" checked={false} onChange={onChange} />);
  // The click lands on the label, not the button. The label passes it on through `htmlFor`, and
  // `checked` is false, so `onChange` gets true.
  fireEvent.click(screen.getByText("Play a sound"));
  expect(onChange.mock.calls).toEqual([[true]]);
  rerender(<SwitchSetting label="Play a sound" checked={false} onChange={onChange} disabled />);
  fireEvent.click(screen.getByText("Play a sound"));
  // Still the one call from before: a label doesn't activate a disabled button.
  expect(onChange).toHaveBeenCalledTimes(1);
  expect(screen.getByRole("switch", { name: "Play a sound" })).toBeTruthy();
});
