/*
 * Connects the windows' channels with the agent: it builds the handlers that start, steer and stop
 * requests, count tokens, and manage tasks, notifications and permissions. The handlers hold no
 * state of their own but pass each call on to the agent's parts. Those within `inProject` are
 * given a project, the others work with ids or plain values.
 */
import type { MessageHandlers, RequestHandlers } from "../channels";
import { inProject } from "../channels/inProject";
import type { Chats } from "../chats/chats";
import { fileTasks } from "../files/threadTasks";
import type { KnownProjects } from "../storage/knownProjects";
import type { Threads } from "../threads/threads";
import type { Windows } from "../windows/windows";
import type { Agent } from "./openAgent";
import { countToolTokens } from "./tools/countToolTokens";

interface AgentChannelServices {
  agent: Agent;
  chats: Chats;
  /**
   * Finds the project for a request's `projectDir`. A request without one is started with no
   * project.
   */
  known: KnownProjects;
  /**
   * Counts tokens. A batch makes one run per text; the counts come back in the order of the texts,
   * and a single failure fails the whole batch.
   */
  threads: Threads;
  windows: Windows;
}

export const agentChannels = ({ agent, chats, known, threads, windows }: AgentChannelServices) => {
  const { runs, requests, resumePermission, projectGrants, tasks, notifications } = agent;
  // These two methods are handed over detached from their objects, so they must work without
  // `this`.
  windows.onListen("task:registered", tasks.sendAllTo);
  windows.onListen("notification:enqueued", notifications.sendAllTo);
  // Made once and shared by all calls of the channel below.
  const toolTokens = countToolTokens(agent.tools, chats, known, threads);
  // `satisfies Partial` checks names and signatures here, but lets channels be absent from these
  // objects.
  return {
    requests: {
      "llm:request": (page, request) =>
        runs.start(page, request, request.projectDir ? known.at(request.projectDir) : undefined),
      "llm:abort": (_page, requestId) => runs.abort(requestId),
      "llm:update-model-budget": (_page, requestId, budget) => runs.setBudget(requestId, budget),
      "llm:inject-user-message": (_page, text, requestId, blocks, id) => {
        // This is undefined once the request has ended. Cancelling and flushing then quietly do
        // nothing, but a new message must not vanish unnoticed, so here it's an error.
        const steering = runs.steeringOf(requestId);
        if (!steering) throw new Error("This request has ended; the message waits for a turn of its own.");
        // An empty list counts like a missing one: "Use metres" with `[]` becomes a single text
        // block with "Use metres". `typed` keeps the text in either case.
        steering.add({ id, typed: text, blocks: blocks?.length ? blocks : [{ type: "text", text }] });
      },
      "llm:cancel-user-injection": (_page, requestId, id) =>
        id ? runs.steeringOf(requestId)?.remove(id) : runs.steeringOf(requestId)?.cancelAll(),
      "llm:flush-user-injection": (_page, requestId) => runs.steeringOf(requestId)?.deliverNow(),

      "estimate-tokens-for-text": (_page, text) => threads.run(fileTasks.countTokens, text),
      "estimate-tokens-for-text-batch": (_page, texts) =>
        Promise.all(texts.map((text) => threads.run(fileTasks.countTokens, text))),
      "estimate-assembled-tool-tokens": (_page, query) => toolTokens(query),
      "get-env-var": (_page, name) => process.env[name] ?? null,

      "task:list": () => tasks.list(),
      "task:get": (_page, taskId) => tasks.get(taskId),
      "task:kill": async (_page, taskId) => {
        // A task without a control is left alone. Otherwise the answer waits until `stop` is
        // through, and its failure reaches the page.
        await tasks.control(taskId)?.stop();
      },
      "task:background": (_page, taskId) => tasks.control(taskId)?.toBackground?.(),
      "task:cleanup-session": (_page, chatId) => tasks.remove(chatId),
      "notification:enqueue": (_page, notification, quiet) => notifications.add(notification, quiet),
      "notification:drain": (page, chatId, turn) => notifications.drain(chatId, turn, page),
      "notification:peek": (_page, chatId) => notifications.peek(chatId),
      "notification:count": (_page, chatId) => notifications.peek(chatId).length,
      "notification:clear-session": (_page, chatId) => notifications.clear(chatId),
      ...inProject(known, {
        "chat:get-pending-permission": (_page, project, chatId) => requests.show(project, chatId),
        "chat:get-recorded-calls": (_page, project, chatId) => agent.recordedCalls(project, chatId),
        "chat:clear-pending-permission": (_page, _project, chatId) => requests.clearStored(chatId),
        "chat:resume-from-permission": (page, project, chatId, answer) =>
          resumePermission.resume(page, project, chatId, answer),
        "project:loadPermissions": (_page, project) => projectGrants.load(project),
        "project:grantPermission": (_page, project, kind, value) => projectGrants.grant(project, kind, value),
        "project:removePermission": (_page, project, kind, value) =>
          projectGrants.remove(project, kind, value),
      }),
    } satisfies Partial<RequestHandlers>,
    messages: {
      "llm:permission-response": (_page, answer) => requests.answer(answer),
      "llm:cancel-auto-answer": (_page, requestId) => requests.cancelAutoAnswer(requestId),
    } satisfies Partial<MessageHandlers>,
  };
};
