// @vitest-environment happy-dom
import { fireEvent, render, screen } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import { createBridge } from "../../bridge";
import { createFakeTransport } from "../../bridge/fakeTransport";
import { useSpeechStatus } from "../speechStatus";
import { SpeechServiceSettings } from "./SpeechServiceSettings";

/**
 * Both tests share this transport, so each one sets its own answers. The bridge goes onto `window`
 * because the component reaches the host through `window.storeAPI` and `window.hostAPI`.
 */
const host = createFakeTransport();
Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));

it("Escape takes back a half-typed address and leaves the settings open; leaving the field saves it", () => {
  const saved = vi.fn();
  host.answer("store:set", (_name: string, config: object) => saved(config));
  // A choice with an address and no provider makes the address field appear.
  useSpeechStatus.setState({ config: { listen: { address: "http://a" } } });
  render(<SpeechServiceSettings />);
  const field = screen.getByLabelText<HTMLInputElement>("Address");
  const heard = vi.fn();
  // A listener on the window hears a key only if nothing stopped it on the way up.
  window.addEventListener("keydown", heard);
  const type = (value: string) => fireEvent.change(field, { target: { value } });

  // Escape drops the draft, so the blur after it has nothing to save.
  type("http://b");
  fireEvent.keyDown(field, { key: "Escape" });
  fireEvent.blur(field);
  expect([field.value, heard.mock.calls, saved.mock.calls]).toEqual(["http://a", [], []]);

  type("http://b");
  fireEvent.blur(field);
  expect(saved).toHaveBeenCalledExactlyOnceWith({ listen: { address: "http://b" } });
  // The blur has ended the draft, so this Escape isn't held back and reaches the window.
  fireEvent.keyDown(field, { key: "Escape" });
  expect(heard).toHaveBeenCalledOnce();
});

it("the result of a test isn't shown for a service that was chosen meanwhile", async () => {
  let fail = () => {};
  host.answer("store:set", () => {});
  host.answer(
    "speech:test-listening",
    () => new Promise((resolve) => (fail = () => resolve({ ok: false, error: "No route." }))),
  );
  useSpeechStatus.setState({ config: { listen: { address: "http://a" } } });
  render(<SpeechServiceSettings />);
  const [test] = screen.getAllByText("Test");
  fireEvent.click(test);
  // Choosing the automatic service clears the running result before the test's answer arrives.
  fireEvent.change(screen.getAllByRole("combobox")[0], { target: { value: "" } });
  fail();
  // Promise callbacks run before a timer, so the late answer has been handled when the check is
  // made.
  await new Promise((resolve) => setTimeout(resolve));
  expect(screen.queryByText("No route.")).toBeNull();
});
