/*
 * Scripts the test provider to make the given tool calls, runs the agent once in a chat of its
 * own, and answers each permission question the same way, with a refusal unless told otherwise. It
 * returns the questions, the tools' results and the requests, or throws the run's error.
 */
import { randomUUID } from "node:crypto";
import type { PermissionRequest, PermissionResponse, ToolPayload } from "../../contract";
import { type RunOptions, runAgent } from "./agentRun";
import type { Testbed } from "./testbed";

export interface CallOptions extends Partial<RunOptions> {
  /** given to every question */
  answer?: Omit<PermissionResponse, "requestId">;
}

/** A run in a new chat in which the model makes these calls, one in each round. */
export async function callTools(
  { client, provider, project }: Testbed,
  calls: [name: string, input: Record<string, unknown>][],
  { answer = { approved: false }, ...options }: CallOptions = {},
) {
  // The provider may hold requests of earlier runs, which the slice at the end leaves out.
  const first = provider.requests.length;
  const asked: PermissionRequest["permissionInfo"][] = [];
  const stop = client.on("llm:permission-request", ({ requestId, permissionInfo }) => {
    asked.push(permissionInfo);
    client.send("llm:permission-response", { requestId, ...answer });
  });
  const say = options.disableTools ? provider.next : provider.nextRound;
  for (const [call, input] of calls) say({ call, input });
  say("Done.");
  const run = await runAgent(client, "Go on", { projectDir: project.path, chatId: randomUUID(), ...options });
  // The listener goes even if the run fails, or it would answer a later run's questions.
  const { error } = await run.end().finally(stop);
  if (error) throw new Error(String(error));
  const results = run.events().flatMap(({ toolResult }): ToolPayload[] => (toolResult ? [toolResult] : []));
  return { asked, results, requests: provider.requests.slice(first) };
}
