// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, test } from "vitest";
import { createBridge } from "../../bridge";
import { createFakeTransport } from "../../bridge/fakeTransport";
import { useAuthStore } from "../../core";
import "../../i18n";
import { AuthGate } from "./AuthGate";
import { RestartConfirmModal } from "./RestartConfirmModal";

/**
 * Created anew for each test, so answers and sent messages don't carry over.
 */
let host: ReturnType<typeof createFakeTransport>;

beforeEach(async () => {
  host = createFakeTransport();
  // Sets the starting point of both tests: no account, so the gate shows the sign-in form.
  host.answer("auth:check", () => ({ state: "unauthenticated" }));
  host.answer("auth:getProviders", () => []);
  // The bridge must be on window before the render, because AuthGate checks the account as soon as
  // it mounts.
  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
  render(
    <>
      <AuthGate>The application</AuthGate>
      <RestartConfirmModal />
    </>,
  );
  // Waits for both the answer to the check and the lazily loaded sign-in pages. Without it, the
  // tests would look for buttons while the loading view is still shown.
  await screen.findByLabelText("Email");
});
// Removes the rendered tree, so that the next test doesn't find two fields with the same label.
afterEach(cleanup);

/**
 * The async act lets the promises that a click starts settle, so the expectations can follow
 * directly.
 */
const press = (name: string) => act(async () => screen.getByRole("button", { name }).click());
const write = (label: string, value: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value } });

test("an account is asked for, until the user goes on without one and agrees to the restart", async () => {
  // The two counts above zero each give a sentence in the dialog, and the two zeros give none.
  const work = { generations: 2, terminals: 0, backgroundTasks: 0, unsavedFiles: 1 };
  // The first call comes without confirmation and gets the interrupted work back, which opens the
  // dialog. The second is confirmed and goes through.
  host.answer("auth:setSignInSkipped", (_skipped: boolean, { confirmed }: { confirmed: boolean }) =>
    confirmed ? "active" : { needsConfirmation: work },
  );
  await press("Skip sign-in");
  expect(screen.getByRole("alertdialog").textContent).toContain(
    "2 chats are still generating responses. Restarting stops them and those replies are lost. " +
      "One file has unsaved changes. Restarting loses those edits.",
  );
  // Asking alone must not let the user in: the application stays hidden until the restart is
  // agreed to.
  expect(screen.queryByText("The application")).toBeNull();
  await press("Restart anyway");
  expect(screen.getByText("The application")).toBeTruthy();
});

test("a new account is told in the host's own words what was wrong, then to look for its e-mail", async () => {
  // Taken in order, one for each call: the first is thrown as a failure, the second succeeds with
  // an empty message, for which the page has to show a text of its own.
  const answers = [new Error("That address is taken."), { message: "" }];
  host.answer("auth:signUp", () => {
    const answer = answers.shift();
    if (answer instanceof Error) throw answer;
    return answer;
  });
  await press("Sign Up");
  // The spaces around the address are there to show that it is trimmed before it is sent.
  write("Email", " ada@example.com ");
  write("Password (min 8 characters)", "12345678");
  await press("Create account");
  expect(screen.getByRole("alert").textContent).toBe("That address is taken.");
  // Nothing is typed again, so this also shows that a failed attempt leaves the form filled in.
  await press("Create account");
  expect(screen.getByRole("status").textContent).toContain("check your email");
  expect(host.sent.at(-1)).toEqual(["auth:signUp", { email: "ada@example.com", password: "12345678" }]);
  await press("Sign In");
  // Going back to the sign-in form must leave neither the old error nor the typed address behind.
  expect(useAuthStore.getState().error).toBeNull();
  expect((screen.getByLabelText("Email") as HTMLInputElement).value).toBe("");
});
