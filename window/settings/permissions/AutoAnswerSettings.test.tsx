// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import { useGlobalStore } from "../../core";
import "../../i18n";
import { AutoAnswerSettings } from "./AutoAnswerSettings";

afterEach(cleanup);

// 5 is raised to 10 and 99999 lowered to 3600. "4x5" loses its letter, and an empty text counts as
// 0 and so ends at 10. The component only strips the characters; the limits come from the store's
// setter.
test.each([
  ["5", "10"],
  ["99999", "3600"],
  ["4x5", "45"],
  ["", "10"],
])("typing %j as the response window stores %s seconds", (typed, stored) => {
  // While the switch is off, the field is disabled and doesn't show typed text.
  useGlobalStore.setState({ autoAnswerQuestionsInTakeTheWheel: true });
  render(<AutoAnswerSettings />);
  const field = screen.getByTestId("auto-answer-timeout-input") as HTMLInputElement;
  fireEvent.change(field, { target: { value: typed } });
  fireEvent.keyDown(field, { key: "Enter" });
  expect(field.value).toBe(stored);
  expect(useGlobalStore.getState().autoAnswerQuestionsTimeoutSeconds).toBe(Number(stored));
});
