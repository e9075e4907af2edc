/*
 * Connects the host's benchmark requests to their handlers. Each listener imports its handler
 * module when a request arrives, passes the request on and returns the handler's result to the
 * host's call.
 */
import { BenchmarkClient } from "./BenchmarkClient";

/**
 * Repeated imports yield the same module instance, so all automation handlers share its state.
 */
const automation = () => import("./automation/handlers");

/** The code of the handlers is loaded with the host's first request. */
export function listenForBenchmarks(): void {
  const { hostAPI } = window;
  BenchmarkClient.onAutomationAddContextFiles(async (request) =>
    (await automation()).handleAutomationAddContextFiles(request),
  );
  BenchmarkClient.onAutomationRunArtifactChat(async (request) =>
    (await automation()).handleAutomationRunArtifactChat(request),
  );
  hostAPI.benchmark.onAutomationSendFollowupPrompt(async (_event, request) =>
    (await automation()).handleAutomationFollowupPrompt(request),
  );
  hostAPI.on("benchmark:close-tab", async (_event, request) =>
    (await automation()).handleBenchmarkCloseTab(request),
  );
  hostAPI.on("benchmark:refresh-chat-registry", async (_event, request) =>
    (await automation()).handleBenchmarkRefreshChatRegistry(request),
  );
  hostAPI.sweBench.onSessionStarted(async (_event, start) =>
    (await import("./swebench/session/startSession")).handleSweBenchSessionStarted(start),
  );
  // Sent last, when the listeners above have been registered.
  hostAPI.send("swe-bench:listening");
}
