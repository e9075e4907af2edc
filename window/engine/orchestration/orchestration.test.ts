// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type {
  AssistantMessageData,
  LLMRequestPayload,
  ModelProvider,
  StopReason,
  TaskNotification,
  UserMessageData,
} from "../../../contract";
import { buildPreset } from "../../catalogue";
import { chatStore, getChatRegistryStore, promptInputStore, streamRegistry } from "../../chat";
import { message } from "../../chat/testing/fakeChatHost";
import { useGlobalStore } from "../../core";
import { registerAgents } from "../agents/agentRegistry";
import { deliverUserMessage } from "../outside/deliverUserMessage";
import { executeMainPrompt } from "../outside/executeMainPrompt";
import { openChat } from "../testing/openChat";
import { passTime } from "../testing/passTime";
import { called, lastWords, playModel } from "../testing/playModel";
import { orchestratorEngine } from "../workflow/orchestratorEngine";
import { orchestrationService } from "./orchestrationService";

/**
 * Its one model is what the preset below is built from. Tests that need a missing model or a
 * second provider make their own variation of this object rather than change it, as all tests
 * share it.
 */
const provider: ModelProvider = {
  id: "p",
  name: "Practice",
  apiEndpoint: "https://models.example",
  apiKey: "practice-key",
  models: [{ id: "m", name: "practice", max_tokens: 100_000 }],
};
const preset = buildPreset(provider, provider.models[0]);

let chat: ReturnType<typeof openChat>;
/**
 * The news that the fake host still holds. Tests assign a whole new array, and the drain handler
 * reads this variable only when it is called, so it sees the replacement.
 */
let notifications: TaskNotification[];
beforeEach(() => {
  vi.useFakeTimers();
  registerAgents();
  chat = openChat();
  notifications = [];
  // `splice(0)` hands over the whole list and empties it, so a second drain answers nothing. Tests
  // of repeated news depend on this: what appears in a later request must then come from the chat
  // itself.
  chat.transport.answer("notification:drain", () => notifications.splice(0));
  chat.transport.answer("notification:enqueue", () => undefined);
  chatStore.getState().updateChatState({ mainModelPreset: preset }, chat.chatId);
  useGlobalStore.setState({ providers: [provider] });
});
afterEach(() => vi.useRealTimers());

const state = () => chatStore.getState().getChatStateBySession(chat.chatId);
const branch = () => chatStore.getState().getBranchMessages(chat.chatId);
/**
 * The cast isn't checked. If the last message is the user's, the fields of a reply are simply
 * undefined, and the comparison in the test fails there.
 */
const lastReply = () => branch().at(-1)?.messageData as AssistantMessageData;
const sent = (channel: string) => chat.transport.sent.filter(([name]) => name === channel);
/**
 * Sends a message as the user would and waits under the fake clock until the turn is over. A
 * rejection becomes the result, so a test can compare it with an Error, but a test that ignores
 * the result won't notice a failed turn by itself.
 */
const send = (request: Partial<Parameters<typeof orchestrationService.handleUserMessage>[0]> = {}) =>
  passTime(
    orchestrationService
      .handleUserMessage({ sessionId: chat.chatId, userText: "Do it", ...request })
      .catch((error) => error),
  );
/**
 * Stops whatever stage the turn has reached: its streams, a turn that is still being prepared, and
 * then the workflow run. While a turn is prepared there may be no run yet, hence the early return.
 * The run id is read after the first two calls.
 */
const stop = async () => {
  streamRegistry.cancelAll({ sessionId: chat.chatId });
  orchestrationService.requestStopOfPreparingTurn(chat.chatId);
  const runId = orchestrationService.getActiveWorkflowId(chat.chatId);
  if (!runId) return;
  orchestrationService.cancelWorkflowSync(runId);
  await orchestrationService.cancelWorkflow(runId);
};

describe("a turn", () => {
  it("runs to its end, gives the chat back, and its run takes the next message", async () => {
    const requests = playModel(chat.transport, ["Done."], ["Done again."]);
    const runId = await send();
    expect(lastReply()).toMatchObject({
      stopReason: "response_finish",
      responseContent: [{ content: "Done." }],
    });
    // The run stays the chat's active one after the turn has ended, though nothing is generated
    // any more. The continuation below relies on that id.
    expect(state()).toMatchObject({ isGenerating: false, turnToken: null, activeWorkflowRunId: runId });
    expect(requests[0].messages.map(({ role }) => role)).toEqual(["system", "user"]);
    expect(sent("chat:release-turn").length).toBeGreaterThan(0);

    await passTime(orchestrationService.continueWorkflow(runId, "More"));
    // Two questions and two replies make four messages. The second request also has four, but
    // others: the system message, the first question, its answer and the new question, as the
    // second reply doesn't exist yet when the request goes out.
    expect(branch()).toHaveLength(4);
    expect(requests[1].messages.map(({ role }) => role)).toEqual(["system", "user", "assistant", "user"]);

    // Cancelling the run doesn't take it from the chat: the next message must still be answered
    // under the same id.
    orchestratorEngine.cancelWorkflow(runId);
    playModel(chat.transport, ["Once more."]);
    expect(await send()).toBe(runId);
  });

  it("that fails says so in the chat, whichever way it ran", async () => {
    for (const workflowMode of ["agentic", "manual"] as const) {
      playModel(chat.transport, [{ error: "400 No such model" }]);
      // A failed turn still resolves with a run id, not with an Error. Looking for a hyphen in a
      // string is enough to tell the two apart, since `send` would hand back an Error object.
      expect(await send({ workflowMode })).toEqual(expect.stringContaining("-"));
      expect(lastReply()).toMatchObject({ stopReason: "error", errorMessage: "400 No such model" });
      expect(state()).toMatchObject({
        hasError: true,
        lastErrorMessage: "400 No such model",
        isGenerating: false,
      });
    }
  });

  it("without a model leaves no reply that seems to go on", async () => {
    chatStore.getState().updateChatState({ mainModelPreset: null }, chat.chatId);
    await send();
    expect(lastReply()).toMatchObject({ stopReason: "error", isStreaming: false });
    expect(state()).toMatchObject({ hasError: true, isGenerating: false });
  });

  // Runs two rounds in one chat whose stored model, "gone", isn't among the provider's models. In
  // the first round the default belongs to provider "p" and is used. In the second it belongs to
  // the local provider "l", which has no models now, so the turn must fail instead of going to
  // "p". That leaves one request in all, and an error as the last reply.
  it("uses the default model if the chat's own is gone, but none elsewhere in place of a local default", async () => {
    const mainModel = { provider_id: provider.id, model_id: "gone" };
    chat.transport.answer("chat:get-model-config", () => ({ version: 1, mainModel }));
    const requests = playModel(chat.transport, ["Yes."]);
    const local = { ...provider, id: "l", apiEndpoint: "http://localhost:1234", isLocal: true };
    for (const defaultMainModelPreset of [preset, buildPreset(local, provider.models[0])]) {
      useGlobalStore.setState({ providers: [provider, { ...local, models: [] }], defaultMainModelPreset });
      // Without this the chat would keep the preset from the setup, or the one found in the first
      // round, and the default would not be asked for.
      chatStore.getState().updateChatState({ mainModelPreset: null }, chat.chatId);
      await send();
    }
    expect(requests.map(({ modelPreset }) => modelPreset.provider_id)).toEqual([provider.id]);
    expect(lastReply()).toMatchObject({ stopReason: "error", isStreaming: false });
  });

  // Blanks count as no input. The turn is refused with an error, and the chat must not be left
  // marked as generating.
  it("with nothing to say doesn't begin", async () => {
    expect(await send({ userText: "  " })).toEqual(new Error("No input"));
    expect(state()?.isGenerating).toBe(false);
  });

  it("leaves what the user is writing alone", async () => {
    playModel(chat.transport, ["Yes."], ["Yes."]);
    promptInputStore.getState().setInput(chat.chatId, { text: "My next question" });
    await send({ isHidden: true });
    expect(promptInputStore.getState().getInput(chat.chatId).text).toBe("My next question");
  });

  // The request asks for mode 4 with file editing, but the chat's stored mode is 2. The stored
  // mode wins, and it takes the permission to edit files with it.
  it("may do no more than its chat allows", async () => {
    chat.transport.answer("chat:loadPermissions", () => ({ permissionMode: 2, chatRecordMissing: false }));
    const requests = playModel(chat.transport, ["Yes."]);
    await send({ permissionMode: 4, fileEditingAllowed: true });
    expect(requests[0]).toMatchObject({ permissionMode: 2, fileEditingAllowed: false });
  });

  // The host answers the same reminder both times. The second turn leaves it out because it equals
  // the `lastMemoryReminder` that the first turn stored in the chat's state.
  it("tells the model once what the project remembers", async () => {
    chat.transport.answer("memory:getReminderState", () => "Tabs, not spaces.");
    const requests = playModel(chat.transport, ["Yes."], ["Yes."]);
    await send();
    await send({ userText: "And this" });
    expect(requests.map(lastWords)).toEqual(["Tabs, not spaces.\n\nDo it", "And this"]);
  });

  // Editing the first question takes the message that carried the reminder out of the branch.
  // Comparing with the last reminder alone would then keep it from the model, so the edited
  // message must carry it again, although its text hasn't changed.
  it("tells the model what its memory holds again when the message that said so was edited", async () => {
    chat.transport.answer("memory:getReminderState", () => "Nothing yet.\nMemory: none");
    const requests = playModel(chat.transport, ["Yes."], ["Yes."], ["Yes."], ["Yes."]);
    await send();
    await send({ userText: "Two" });
    expect(lastWords(requests[1])).toBe("Two");
    const [question] = branch();
    await send({ userText: "Edited", userTextIsAuthoritative: true, parentUserMessageId: question.id });
    expect(lastWords(requests[2])).toBe("Nothing yet.\nMemory: none\n\nEdited");
  });

  // The host reports three changes, one of each kind: taken back, put back in place, and only
  // partly changed. Each must get its own sentence, in that order, with the path relative to the
  // project, so "/work/app/src/a.ts" becomes `src/a.ts`.
  it("tells the model once which of its changes the user took back", async () => {
    chat.transport.answer("fcs:takeNews", () => [
      { filePath: "/work/app/plan.md", isPutBack: false },
      { filePath: "/work/app/src/a.ts", isPutBack: true },
      { filePath: "/work/app/b.ts", isPutBack: false, isPartial: true },
    ]);
    const requests = playModel(chat.transport, ["Yes."], ["Yes."], ["Yes."], ["Yes."]);
    await send();
    // From here on the host has no news left. What the third and fourth requests say about the
    // changes can only come from the stored first message, so answering it again repeats the news,
    // and editing it replaces just the user's words at the end.
    chat.transport.answer("fcs:takeNews", () => []);
    await send({ userText: "And now?" });
    const [question] = branch();
    await send({ parentUserMessageId: question.id });
    await send({ parentUserMessageId: question.id, userText: "Edited", userTextIsAuthoritative: true });
    expect(lastWords(requests[2])).toBe(lastWords(requests[0]));
    expect(lastWords(requests[3])).toBe(lastWords(requests[0]).replace(/Do it$/, "Edited"));
    // The `s` flag lets a dot match line breaks, while `[^\n]*` keeps each path in the same
    // sentence as the words that describe it.
    expect(lastWords(requests[0])).toMatch(
      /taken back[^\n]*: `plan\.md`\.\n.*put[^\n]*back in place: `src\/a\.ts`\.\n[^\n]*which of your changes[^\n]*: `b\.ts`\.\n.*\n\nDo it$/s,
    );
    expect(lastWords(requests[1])).toBe("And now?");
  });

  // The user's text starts with a block of the same form as the memory reminder. When the message
  // is answered anew, the quoted block must not be mistaken for the program's own and cut out, nor
  // may the real reminder be added twice.
  it("sends a reminder that the user wrote as it stands, also when the message is answered anew", async () => {
    const reminder = (text: string) => `<system-reminder>\n${text}\n</system-reminder>`;
    const userText = `${reminder("Quoted")}\n\nWhat is this?`;
    chat.transport.answer("memory:getReminderState", () => reminder("Tabs, not spaces."));
    const requests = playModel(chat.transport, ["A block."], ["A notice."]);
    await send({ userText });
    await send({ parentUserMessageId: branch()[0].id });
    const sent = `${reminder("Tabs, not spaces.")}\n\n${userText}`;
    expect(requests.map(lastWords)).toEqual([sent, sent]);
  });

  // Only a change of mode is announced. Of the modes 2, 0, 0, 3, 3, the second turn tells of the
  // new limits and the fourth of their end. The first turn and the two that repeat a mode send the
  // bare text.
  it("tells the model once what the chat's mode forbids, and when that is over", async () => {
    const requests = playModel(chat.transport, ...Array.from({ length: 5 }, () => ["Yes."]));
    for (const permissionMode of [2, 0, 0, 3, 3] as const) await send({ permissionMode });
    const [asking, chatting, still, writing, later] = requests.map(lastWords);
    expect([asking, still, later]).toEqual(["Do it", "Do it", "Do it"]);
    expect(chatting).toMatch(/"Chat" now: you can read, but neither write.*\n\nDo it$/s);
    expect(writing).toMatch(/write files and run commands again.*\n\nDo it$/s);
  });

  // Without `userTextIsAuthoritative` the given text doesn't count: the stored override "Really do
  // it" is sent again. The branch still has two messages, since the new reply takes the place of
  // the first one beside it. The any-string match doesn't prove that the id is new; the content
  // "Two." shows which reply is on display.
  it("answers a message anew beside the first answer", async () => {
    const requests = playModel(chat.transport, ["One."], ["Two."]);
    await send({ llmTextOverride: "Really do it" });
    const [question] = branch();
    await send({ userText: "ignored", parentUserMessageId: question.id });
    expect(branch().map(({ id }) => id)).toEqual([question.id, expect.any(String)]);
    expect(lastReply().responseContent).toMatchObject([{ content: "Two." }]);
    expect(lastWords(requests[1])).toBe("Really do it");
  });

  // After the edit the question has two wordings, "Do it" answered by "One." and "Do that"
  // answered by "Two.". When the user goes back to the first reply, the history must hold the
  // wording that this reply answered, not the latest one.
  it("sends a message that was edited since as the shown reply answered it", async () => {
    const requests = playModel(chat.transport, ["One."], ["Two."], ["Three."]);
    await send();
    const [question, answer] = branch();
    const { updateUserMessage, navigateToBranch } = chatStore.getState();
    await updateUserMessage(chat.chatId, question.id, { text: "Do that" });
    await send({
      userText: "Do that",
      parentUserMessageId: question.id,
      userTextIsAuthoritative: true,
    });
    // The fake host is told which path belongs to the first reply, because `navigateToBranch` gets
    // the branch to show from there.
    chat.transport.answer("chat:build-active-branch-path", () => [question.id, answer.id]);
    await navigateToBranch(chat.chatId, question.id, answer.id);
    await send({ userText: "More" });
    // Leaves out the system message and gathers the text of the rest. Content may be a plain
    // string or a list of blocks, and blocks that aren't text are dropped.
    const texts = requests[2].messages
      .slice(1)
      .flatMap(({ content }) =>
        typeof content === "string"
          ? content
          : content.flatMap((block) => (block.type === "text" ? block.text : [])),
      );
    expect(texts).toEqual(["Do it", "One.", "More"]);
  });

  // The command ran in the first reply, and a second reply was then made beside it. Once the user
  // is back at the first, the files may no longer be as that reply left them. The warning goes
  // with "More", the first message after the return, and isn't repeated with "And more".
  it("warns the model of what commands have changed when the user has come back to an earlier reply", async () => {
    const requests = playModel(chat.transport, [...called("sed"), "One."], ["Two."], ["Three."], ["Four."]);
    await send();
    const [question, answer] = branch();
    await send({ parentUserMessageId: question.id });
    chat.transport.answer("chat:build-active-branch-path", () => [question.id, answer.id]);
    await chatStore.getState().navigateToBranch(chat.chatId, question.id, answer.id);
    for (const userText of ["More", "And more"]) await send({ userText });
    expect(lastWords(requests[2])).toMatch(/may have changed: all that commands [^\n]*\n.*\n\nMore$/);
    expect(lastWords(requests[3])).toBe("And more");
  });

  it("answers an edited message anew with the text and files of the shown version", async () => {
    const notes = (textContent: string) => [
      { name: "notes.txt", fileType: "text/plain", fileSize: 3, textContent },
    ];
    const requests = playModel(chat.transport, ["One."], ["Two."], ["Three."]);
    await send({ userText: "Old", fileAttachments: notes("tea") });
    const [question, answer] = branch();
    const { updateUserMessage } = chatStore.getState();
    await updateUserMessage(chat.chatId, question.id, { text: "New", fileAttachments: notes("rum") });
    // Shows the chat in two ways before answering again. With the question alone, its latest
    // version counts, which is "New" with "rum". With the first answer shown as well, the version
    // that it replied to counts, which is "Old" with "tea".
    for (const shown of [[question.id], [question.id, answer.id]]) {
      chat.host.seed(chat.chatId, chat.host.historyOf(chat.chatId).messages, shown);
      await send({ userText: "ignored", parentUserMessageId: question.id });
    }
    // The system message is cut off first, since an ordinary word such as "instead" contains "tea"
    // and would be matched too.
    const words = requests.map(({ messages }) => JSON.stringify(messages.slice(1)).match(/Old|New|tea|rum/g));
    expect(words).toEqual([
      ["Old", "tea"],
      ["New", "rum"],
      ["Old", "tea"],
    ]);
  });
});

describe("a chat that goes on", () => {
  // Goes through `deliverUserMessage`, which decides itself how a chat that already has a run goes
  // on, whereas `send` calls the service directly.
  const goOn = async (text: string) => {
    await passTime(deliverUserMessage(chat.chatId, text));
  };
  const systemOf = (request: { messages: { content: unknown }[] }) => String(request.messages[0].content);
  beforeEach(() => promptInputStore.getState().openInput(chat.chatId));
  // The workspace mode and the local storage belong to the whole window and outlive a test, so
  // they are put back for the next one.
  afterEach(() => {
    useGlobalStore.setState({ workspaceMode: "code" });
    localStorage.clear();
  });

  // Switching the workspace to "studio" between the turns must not change who answers. Just the
  // first 500 characters of the system messages are compared, so later parts may differ between
  // turns.
  it("stays the agent of the place where it began, whatever the window shows", async () => {
    const requests = playModel(chat.transport, ["One."], ["Two."]);
    await send();
    useGlobalStore.setState({ workspaceMode: "studio" });
    await goOn("More");
    expect(systemOf(requests[1]).slice(0, 500)).toBe(systemOf(requests[0]).slice(0, 500));
  });

  it("stays manual when the user has chosen that since", async () => {
    const requests = playModel(chat.transport, ["One."], ["Two."]);
    await send();
    promptInputStore.getState().setActiveSession(chat.chatId);
    promptInputStore.getState().setWorkflowMode("manual");
    await goOn("Continue");
    // A request may leave `disableTools` undefined, so comparing with `true` turns that into
    // false. The first turn has tools, and the second, sent in manual mode, has none.
    expect(requests.map(({ disableTools }) => disableTools === true)).toEqual([false, true]);
  });

  // The file is selected for the first turn only. Its old content must not come along with "Go
  // on", where the model could take it for the present state after its own change.
  it("doesn't show the model again what a selected file held before", async () => {
    chat.transport.answer("read-file-content", () => "all: old");
    chat.transport.answer("chat:staysInProject", () => true);
    const requests = playModel(chat.transport, ["Changed."], ["Two."]);
    await send({ selectedPathsOverride: ["/work/app/Makefile"] });
    await goOn("Go on");
    expect(lastWords(requests[0])).toContain("all: old");
    expect(lastWords(requests[1])).toBe("Go on");
  });

  it("is named after its file when it began without a word, before the user can rename it", async () => {
    const notes = { name: "notes.txt", fileType: "text/plain", fileSize: 4, textContent: "tea" };
    const requests = playModel(chat.transport, ["I see."]);
    let requestsBefore: number | undefined;
    // Notes how many requests the model had received when the rename arrived. The 0 expected below
    // proves that the name came first, and if no rename arrives the value stays undefined and the
    // test fails.
    chat.transport.answer("chat:rename-chat", () => {
      requestsBefore = requests.length;
    });
    await send({ userText: "", fileAttachments: [notes] });
    const proposed = ["chat:rename-chat", "/work/app", chat.chatId, "notes.txt", true];
    expect(sent("chat:rename-chat")).toEqual([proposed]);
    expect(requestsBefore).toBe(0);
  });
});

describe("a chat that is named after its first words", () => {
  // Each row gives the test's name, the chat's title, how the earlier replies ended, how many
  // earlier turns there are, and the titles expected. A title equal to the first words, "Mend the
  // lamp", counts as not yet replaced, while "Lamps" is the user's own. After five turns no title
  // is asked for any more.
  it.each<[string, string, StopReason, number, string[]]>([
    ["gets its title with the next turn if the first broke off", "Mend the lamp", "error", 1, ["A title"]],
    ["gets it if the window closed before it came", "Mend the lamp", "response_finish", 1, ["A title"]],
    ["isn't asked about for ever", "Mend the lamp", "response_finish", 5, []],
    ["keeps the name that the user gave it meanwhile", "Lamps", "error", 1, []],
  ])("%s", async (_, title, stopReason, turns, titles) => {
    const { chatId, projectPath, host } = chat;
    // Builds a chain q0, a0, q1, a1 and so on, where each message names its parent and its child.
    // Every reply points to the next question, so the last one points to a question that doesn't
    // exist; that id is removed below, before the chat is seeded.
    const messages = Array.from({ length: turns }, (_, turn) => {
      const [question, answer] = [`q${turn}`, `a${turn}`];
      const reply = message(answer, question, { isUser: false, children_id: [`q${turn + 1}`] });
      Object.assign(reply.messageData, { stopReason });
      const before = turn ? `a${turn - 1}` : null;
      return [message(question, before, { text: "Mend the lamp", children_id: [answer] }), reply];
    }).flat();
    const ids = messages.map(({ id }) => id);
    messages.at(-1)?.children_id.pop();
    host.seed(chatId, messages, ids);
    const { upsertChats, getChat } = getChatRegistryStore(projectPath).getState();
    upsertChats([{ id: chatId, title, createdAt: 1, updatedAt: 1 }]);
    playModel(chat.transport, ["Done."], ["Done."]);
    await send({ userText: "Go on" });
    await send({ userText: "Thanks" });
    // Title requests travel on the same channel as those of the turns and are told apart by
    // `utilityRequest`.
    const asked = sent("llm:request").flatMap(([, request]) => {
      const { utilityRequest, messages } = request as LLMRequestPayload;
      return utilityRequest ? [JSON.stringify(messages)] : [];
    });
    // Two turns were sent, but at most one title request may appear. An empty `titles` demands
    // that there is none, and the title must then be the one the chat had before.
    expect(asked).toEqual(titles.map(() => expect.stringContaining("Mend the lamp")));
    expect(getChat(chatId)?.title).toBe(titles[0] ?? title);
  });
});

// The first title was made from words that the edit has replaced, so the edited question leads to
// a second request. The last turn adds no third one, because the first message is unchanged since.
it("asks for a title anew when the first message was edited", async () => {
  playModel(chat.transport, ["Which?"], ["These."], ["Gladly."]);
  await send({ userText: "Which tests" });
  const [{ id }] = branch();
  const userText = "Which tests cover options?";
  await chatStore.getState().updateUserMessage(chat.chatId, id, { text: userText });
  await send({ userText, parentUserMessageId: id, userTextIsAuthoritative: true });
  await send({ userText: "Thanks" });
  const titled = sent("llm:request").flatMap(([, request]) => {
    const { utilityRequest, messages } = request as LLMRequestPayload;
    // Takes the rest of the line from "Which tests" on. A title request without these words would
    // put null in the list, so it can't pass unseen.
    return utilityRequest ? /Which tests.*/.exec(String(messages[1].content)) : [];
  });
  expect(titled).toEqual(["Which tests", userText]);
});

describe("a single prompt", () => {
  // Sends a prompt without the service's `handleUserMessage`. It resolves with undefined when it
  // succeeds, and a failure is handed back as the Error.
  const ask = (useAutoFileSelect = false) =>
    passTime(
      executeMainPrompt({ sessionId: chat.chatId, userText: "Do it", useAutoFileSelect }).catch(
        (error) => error,
      ),
    );

  // The first scripted answer is the helper's and the second is the main model's. From the
  // helper's text come the header "Parser" and the path, which is resolved against the project to
  // "/work/app/src/parser.ts". The helper works without tools; the main request may use them.
  it("is answered with the files that the helper model chose", async () => {
    useGlobalStore.setState({ selectedMergeModelPreset: preset });
    chat.transport.answer("read-file-content", () => "the parser");
    chat.transport.answer("chat:staysInProject", () => true);
    const requests = playModel(chat.transport, ["**Parser**\nIt matters.\n- src/parser.ts"], ["Done."]);
    expect(await ask(true)).toBeUndefined();
    expect(state()?.selectedPaths).toEqual(["/work/app/src/parser.ts"]);
    expect(lastReply()).toMatchObject({
      responseContent: [{ content: "Done." }],
      fileSelectData: {
        filesSelected: ["/work/app/src/parser.ts"],
        thoughtProcess: [{ header: "Parser" }],
        modelUsed: preset.displayName,
      },
    });
    expect(requests.map(({ disableTools }) => disableTools)).toEqual([true, false]);
    expect(JSON.stringify(requests[1].messages)).toContain("parser.ts");
  });

  // The host does hold a reminder here, so its absence from the request shows that this way of
  // sending leaves it out, unlike a turn of the agent.
  it("goes out without the reminder of the project's memory", async () => {
    chat.transport.answer("memory:getReminderState", () => "Tabs, not spaces.");
    const requests = playModel(chat.transport, ["Done."]);
    await ask();
    expect(JSON.stringify(requests[0].messages)).not.toContain("Tabs, not spaces.");
  });

  // The attachment's path lies outside the project, and no file read is set up for it. The words
  // must come from the `textContent` that the message carries.
  it("holds what is in an attached text", async () => {
    const requests = playModel(chat.transport, ["Done."]);
    const notes = { name: "notes.txt", fileType: "text/plain", fileSize: 13, path: "/home/me/notes.txt" };
    const fileAttachments = [{ ...notes, textContent: "Mind the gap." }];
    await send({ workflowMode: "manual", fileAttachments });
    expect(JSON.stringify(requests[0].messages)).toContain("Mind the gap.");
  });

  // A failed choice of files ends the prompt before the main request, so "Never." is not used up,
  // and both flags are cleared. The second part skips the choice and breaks off after "Half an":
  // since something was answered, the prompt resolves instead of failing.
  it("isn't sent when the files could not be chosen, and fails when nothing was answered", async () => {
    useGlobalStore.setState({ selectedMergeModelPreset: preset });
    const requests = playModel(chat.transport, [{ error: "400 No" }], ["Never."]);
    expect(await ask(true)).toEqual(new Error("400 No"));
    expect(requests).toHaveLength(1);
    expect(state()).toMatchObject({ autoSelectRunning: false, isGenerating: false });
    playModel(chat.transport, ["Half an", { error: "400 No" }]);
    expect(await ask()).toBeUndefined();
  });
});

describe("a stop", () => {
  it("while a turn is prepared ends it before any request", async () => {
    const requests = playModel(chat.transport, ["Never."]);
    // The reminder lookup happens while the turn is being prepared, which makes it a handy place
    // to stop from. The turn then resolves with an id that starts with "stopped-", and its reply
    // is marked as stopped by the user.
    chat.transport.answer("memory:getReminderState", async () => {
      await stop();
      return null;
    });
    expect(await send()).toMatch(/^stopped-/);
    expect(requests).toEqual([]);
    expect(lastReply().stopReason).toBe("user_stop");
    expect(state()?.isGenerating).toBe(false);
  });

  // The stop arrives while the existing run is preparing the next turn. A run that can't go on
  // might be answered by sending the message as a new turn, but here that would undo the stop, so
  // the count of requests must remain 1.
  it("while a run is being continued doesn't send the message another way", async () => {
    const requests = playModel(chat.transport, ["Yes."]);
    await send();
    chat.transport.answer("chat:prepare-turn", async () => {
      await stop();
      return chat.host.historyOf(chat.chatId);
    });
    await passTime(deliverUserMessage(chat.chatId, "More"));
    expect(requests).toHaveLength(1);
    expect(state()?.isGenerating).toBe(false);
  });
});

describe("news of background tasks", () => {
  // One id serves as news id, task id and summary, so a test can find each piece by a short name.
  // The angle brackets in the summary show whether it is escaped: `<a>` must reach the model as
  // `&lt;a&gt;`.
  const news = (id: string, createdAt: number): TaskNotification => ({
    id,
    sessionId: chat.chatId,
    taskId: id,
    type: "process_completed",
    outcome: "failed",
    summary: `<${id}>`,
    createdAt,
  });

  it("go with the next message, and stay in the chat with it", async () => {
    notifications = [news("a", 1)];
    const requests = playModel(chat.transport, [{ error: "400 No" }], ["I see."], ["As I said."], ["Again."]);
    await send();
    const told = lastWords(requests[0]);
    expect(told).toMatch(/<status>failed<.*<summary>&lt;a&gt;<.*\n\nDo it$/s);
    await send({ userText: "And now?" });
    expect(lastWords(requests[1])).not.toContain("task-notification");
    // The first request failed, yet the news stays in the message that carried it and is found in
    // the history. Both sides are turned into JSON, because quotes and line breaks would otherwise
    // look different.
    expect(JSON.stringify(requests[1].messages)).toContain(JSON.stringify(told));
    notifications = [news("b", 2)];
    await send({ parentUserMessageId: branch()[0].id, userText: "Edited", userTextIsAuthoritative: true });
    // News "a" was drained long ago and is saved from the replaced message, while "b" is fresh
    // from the host. The edited message carries both, the older first.
    expect(lastWords(requests[2])).toMatch(/<task-id>a<.*<task-id>b<.*\n\nEdited$/s);
  });

  // Task "old" was started in the first turn, before the edited message, and "new" has no known
  // start there. Both pieces of news arrive with "Three", which the edit of "Two" removes from the
  // branch. Only the news of "old" is repeated, as its task still belongs to the remaining
  // history.
  it("about earlier work stay when a message before them is edited", async () => {
    const started = { toolCallId: "t", name: "SpawnAgent", raw: {}, task_id: "old" };
    const requests = playModel(
      chat.transport,
      [{ toolCall: { toolCallId: "t", name: "SpawnAgent", args: {} } }, { toolResult: started }, "It works."],
      ...Array.from({ length: 3 }, () => ["Yes."]),
    );
    await send();
    await send({ userText: "Two" });
    const two = branch().at(-2)?.id;
    notifications = [news("old", 1), news("new", 2)];
    await send({ userText: "Three" });
    await send({ parentUserMessageId: two, userText: "Edited", userTextIsAuthoritative: true });
    expect(lastWords(requests[3])).toMatch(/<task-id>old<.*\n\nEdited$/s);
    expect(lastWords(requests[3])).not.toContain("<task-id>new<");
  });

  // The news has already left the host's queue when storing the message fails. It must be queued
  // again, or it would be lost, as the host gives it out once.
  it("come back when their message doesn't get into the chat", async () => {
    notifications = [news("a", 1)];
    chat.transport.answer("chat:append-conversation-node", () => {
      throw new Error("The disk is full");
    });
    await send();
    expect(sent("notification:enqueue")).toEqual([["notification:enqueue", news("a", 1), true]]);
  });

  it("leave room for the rest, however many agents report at length", async () => {
    // Thirty reports of more than 20,000 characters make over 600,000 in all, but the message must
    // stay under 40,000. Each report is shortened in the middle, so its beginning and its end are
    // both still there.
    notifications = Array.from({ length: 30 }, (_, at) => ({
      ...news(`task${at}`, at),
      result: `It begins. ${"x".repeat(20_000)} It ends.`,
    }));
    const requests = playModel(chat.transport, ["I see."]);
    await send();
    const told = lastWords(requests[0]);
    expect(told.match(/<result>It begins.*?chars omitted.*? It ends\.<\/result>/gs)).toHaveLength(30);
    expect(told.length).toBeLessThan(40_000);
  });

  it("wake an idle chat, in the order in which they came", async () => {
    // The later news is listed first on purpose, so the order a, b in the request must come from
    // `createdAt`.
    notifications = [news("b", 2), news("a", 1)];
    const { useNotificationQueueStore } = await import("../../notices");
    // The queue's store isn't filled by the fake host, so its count is set by hand to match the
    // two notifications above.
    vi.spyOn(useNotificationQueueStore.getState(), "getPendingCount").mockReturnValue(2);
    const requests = playModel(chat.transport, [...called("x"), "I see."]);
    const count = await passTime(orchestrationService.autoResumeFromNotifications(chat.chatId));
    expect(count).toBe(2);
    expect(lastWords(requests[0])).toMatch(/<task-id>a<.*<task-id>b</s);
    expect(requests[0].projectDir).toBe("/work/app");
    expect((branch()[0].messageData as UserMessageData).isHidden).toBe(true);
  });

  it("are read after the message that the user sent in the meantime", async () => {
    const requests = playModel(chat.transport, ["One."], ["Two."], ["I see."]);
    await send();
    notifications = [news("a", 1)];
    const { useNotificationQueueStore } = await import("../../notices");
    vi.spyOn(useNotificationQueueStore.getState(), "getPendingCount").mockReturnValue(1);
    // Lets the user's message "Two" slip in while the wake is being prepared. The inner turn
    // prepares itself through this same handler, but with `sentByUser` set, so it doesn't start
    // another one. The history answered afterwards already includes it.
    chat.transport.answer("chat:prepare-turn", async ({ sentByUser }: { sentByUser?: boolean }) => {
      if (!sentByUser)
        await orchestrationService.handleUserMessage({ sessionId: chat.chatId, userText: "Two" });
      return chat.host.historyOf(chat.chatId);
    });
    await passTime(orchestrationService.autoResumeFromNotifications(chat.chatId));
    expect(lastWords(requests[1])).toBe("Two");
    expect(lastWords(requests[2])).toContain("<task-id>a<");
  });

  it("wait quietly for the next turn when the wake is stopped before they are in the chat", async () => {
    const requests = playModel(chat.transport, ["Yes."]);
    await send();
    notifications = [news("a", 1)];
    const { useNotificationQueueStore } = await import("../../notices");
    vi.spyOn(useNotificationQueueStore.getState(), "getPendingCount").mockReturnValue(1);
    // The stop comes before the news is stored in the chat, and the preparation then fails. The
    // news must go back to the queue exactly once, and no request may follow the one from the
    // first turn.
    chat.transport.answer("chat:prepare-turn", async () => {
      await stop();
      throw new Error("AbortError");
    });
    await passTime(orchestrationService.autoResumeFromNotifications(chat.chatId));
    expect(sent("notification:enqueue")).toEqual([["notification:enqueue", news("a", 1), true]]);
    expect(requests).toHaveLength(1);
  });
});
