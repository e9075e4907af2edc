// @vitest-environment happy-dom
import { act, fireEvent, render, screen } from "@testing-library/react";
import { expect, it } from "vitest";
import type { McpServer } from "../../../contract";
import { createBridge } from "../../bridge";
import { createFakeTransport } from "../../bridge/fakeTransport";
import { MCPServerCard } from "./MCPServerCard";

it("signs in to a built-in server with a code, and disconnects it also when signing out fails", async () => {
  const host = createFakeTransport();
  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
  // Records the opened page and the disconnected server in order, for the last check.
  const done: string[] = [];
  host.answer("mcp:get-servers", () => ({}));
  host.answer("mcp:get-sign-in-status", () => ({ account: null, accounts: [] }));
  host.answer("mcp:trigger-sign-in", () => ({
    userCode: "AB-12",
    verificationUrl: "https://login.example/",
  }));
  host.answer("browser:open-external", (url: string) => done.push(url));
  // Signing out fails on purpose, to show that the disconnect still follows.
  host.answer("mcp:sign-out", () => Promise.reject(new Error("offline")));
  host.answer("mcp:disconnect-server", (name: string) => done.push(name));
  const lists = { tools: [], resources: [], resourceTemplates: [], prompts: [] };
  // The scope "default" makes this a built-in server, so the card offers no editing or removing.
  const server: McpServer = { name: "mail", scope: "default", status: "ready", config: {}, ...lists };
  render(<MCPServerCard server={server} onEdit={() => {}} />);
  // Skips the first button, which is the card's header that expands it.
  const actions = () =>
    screen
      .getAllByRole("button")
      .slice(1)
      .map(({ textContent }) => textContent);
  expect(actions()).toEqual(["Sign In"]);

  fireEvent.click(screen.getByText("Sign In"));
  await screen.findByText("AB-12");
  // The finished sign-in arrives as an event from the host, not as the answer to the click. `act`
  // applies the resulting React updates before the test goes on.
  act(() => host.emit("mcp:sign-in-changed", "mail", { account: "me@example.com" }));
  await screen.findByText("Signed in as me@example.com");
  // With an account, signing in stays on offer next to signing out.
  expect(actions()).toEqual(["Sign Out", "Sign In", "Disconnect"]);

  fireEvent.click(screen.getByText("Disconnect"));
  await screen.findByText("Sign-out failed: offline");
  // Polls, because the disconnect may reach the host after the failure's text appears.
  await expect.poll(() => done).toEqual(["https://login.example/", "mail"]);
});
