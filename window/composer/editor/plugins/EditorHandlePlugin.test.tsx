// @vitest-environment happy-dom
import { LexicalComposer } from "@lexical/react/LexicalComposer";
import { ContentEditable } from "@lexical/react/LexicalContentEditable";
import { LexicalErrorBoundary } from "@lexical/react/LexicalErrorBoundary";
import { PlainTextPlugin } from "@lexical/react/LexicalPlainTextPlugin";
import { act, cleanup, render, screen } from "@testing-library/react";
import { afterEach, expect, it } from "vitest";
import { type ChatInputEditorHandle, EditorHandlePlugin } from "./EditorHandlePlugin";

afterEach(cleanup);

// In both rows the editor is asked for the focus first and another element takes it right after.
// The rows differ only in whether that element is a text field, which is what decides if the
// editor may still take the focus.
it.each([
  ["gets the focus from a button", "button", "textbox"],
  ["leaves the focus in a field that the user has gone to meanwhile", "searchbox", "searchbox"],
])("%s", async (_, goesTo, focused) => {
  const ref: { current: ChatInputEditorHandle | null } = { current: null };
  render(
    <>
      <LexicalComposer initialConfig={{ namespace: "test", onError: console.error }}>
        <PlainTextPlugin contentEditable={<ContentEditable />} ErrorBoundary={LexicalErrorBoundary} />
        <EditorHandlePlugin ref={ref} />
      </LexicalComposer>
      <button type="button">Send</button>
      <input type="search" />
    </>,
  );
  await act(async () => {
    // The handle notes the focused element now but acts in a timer, so the next line changes the
    // focus in between.
    ref.current?.focus();
    screen.getByRole(goesTo).focus();
    // Waits past that timer, inside `act`, so the assertion sees the final focus.
    await new Promise((resolve) => setTimeout(resolve, 20));
  });
  expect(document.activeElement).toBe(screen.getByRole(focused));
});
