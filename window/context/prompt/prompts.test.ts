// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from "vitest";
import type { FileTreeNode, ProjectGitStatus } from "../../../contract";
import { createFakeTransport } from "../../bridge/fakeTransport";
import { useFileBrowserStore } from "../../files";
import { openFakeHost } from "../testing/openFakeHost";
import { useDbSettingsStore } from "./dbSettingsStore";
import { PromptBuilder } from "./PromptBuilder";
import { buildDocsIndexSection } from "./system/docsIndexSection";
import { buildGitStatusSection } from "./system/gitStatusSection";

/**
 * The cast goes through unknown because the literal holds only the fields that these tests use.
 */
const file = (path: string, isIgnored = false): FileTreeNode =>
  ({
    path,
    name: path.split("/").at(-1),
    is_directory: false,
    children: [],
    isIgnored,
  }) as unknown as FileTreeNode;
/**
 * The spread comes first, so that is_directory and children replace the values that file() sets.
 */
const folder = (path: string, ...children: FileTreeNode[]): FileTreeNode => ({
  ...file(path),
  is_directory: true,
  children,
});
/**
 * Holds one ignored file and two empty folders, none of which may give a line in the file tree.
 * The first node has to lie directly in /p, because the project's path is derived from that node
 * by cutting off its last part.
 */
const tree = [
  folder("/p/src", folder("/p/src/app", file("/p/src/app/a.ts")), folder("/p/src/lib"), file("/p/src/b.ts")),
  file("/p/secret", true),
  folder("/p/docs"),
];

let host: ReturnType<typeof openFakeHost>;
beforeEach(() => {
  // The folder's name contains a placeholder on purpose. USER_SKILLS_DIR is filled in after OS, so
  // this {{OS}} must survive as plain text.
  host = openFakeHost(createFakeTransport({ "skill:get-user-dir-sync": "/home/{{OS}}/skills" }));
  useFileBrowserStore.setState({ directoryTree: tree, selectedPaths: new Set(["/p/src/b.ts"]) });
});

it("fills the system prompt with the project as it is, and takes no value for a pattern", () => {
  // "gone" has no definition in dbStructure and is skipped. The "$&" would turn into the matched
  // placeholder if the value were used as a replacement pattern.
  useDbSettingsStore.setState({
    dbStructure: { users: "CREATE TABLE users ($&);  \n" },
    selectedTables: new Set(["gone", "users"]),
  });
  const prompt = PromptBuilder.buildSystemPrompt({ currentPath: "/p", appDescription: "Runs on {{OS}}" });
  // The description's own {{OS}} is filled, because PROJECT_DESCRIPTION comes before OS in the
  // list of values.
  expect(prompt).toContain("Runs on linux\r\n");
  // The definition's trailing spaces and line break are trimmed and a single \n is added. The \r\n
  // after it belongs to the template, which is why both kinds of line end occur here.
  expect(prompt).toContain("<DB_TABLES>\r\nCREATE TABLE users ($&);\n\r\n</DB_TABLES>");
  expect(prompt).toContain("<FILE_TREE>\r\nsrc/app/a.ts\nsrc/b.ts\r\n</FILE_TREE>");
  expect(prompt).toContain("every project): /home/{{OS}}/skills\r\n");
  expect(prompt).toContain("this project only): /p/.vantre/skills\r\n");
  // Takes out the one placeholder that came in with the skills folder, then checks that the
  // template has none left unfilled.
  expect(prompt.replace("/{{OS}}/", "")).not.toContain("{{");
});

// The tree in the store belongs to /p. For /other it counts as empty, so neither the tree nor the
// ticked b.ts may show up.
it("tells a chat that works on in another project nothing of the shown one's files", () => {
  expect(PromptBuilder.buildSystemPrompt({ currentPath: "/other", appDescription: "" })).not.toContain(
    "b.ts",
  );
});

it.each([
  [true, 20],
  [false, 0],
])(
  "sends only as many of the ticked pictures as the model takes (supportsImage: %s)",
  async (supportsImage, most) => {
    host.answer("read-file-content", () => "\x89PNG\0");
    host.answer("chat:staysInProject", () => true);
    host.answer("media:save", () => ({ mediaRef: "x", fileType: "image/png" }));
    host.answer("media:readBase64", () => "AAAA");
    // Thirty pictures are more than the 20 that are sent at most, so the first case really reaches
    // the limit.
    const blocks = await PromptBuilder.buildUserPrompt({
      currentPath: "/p",
      chatId: "1",
      prompt: "Why?",
      chatHistory: [],
      selectedPaths: Array.from({ length: 30 }, (_, index) => `/p/${index}.png`),
      mediaCapabilities: { supportsImage },
    });
    expect(blocks.filter(({ type }) => type === "image")).toHaveLength(most);
    // The last picture is beyond the limit in both cases, yet its name must still reach the model.
    expect(JSON.stringify(blocks)).toContain("29.png");
  },
);

it("puts ticked files, the question and what is attached into the user's message", async () => {
  // Each file name picks a case: "gone" fails to be read, "empty" has no text, and "link" is
  // reported below as leading out of the project.
  host.answer("read-file-content", (path: string) => {
    if (path.endsWith("gone")) throw new Error("EACCES");
    return path.endsWith("empty") ? "" : "text";
  });
  host.answer("chat:staysInProject", (_project: string, path: string) => !path.endsWith("link"));
  const blocks = await PromptBuilder.buildUserPrompt({
    currentPath: "/p",
    chatId: "1",
    prompt: "Why?",
    chatHistory: [],
    selectedPaths: ["/p/a", "/p/gone", "/p/empty", "/p/secret", "/p/docs", "/p/link"],
    images: ["data:image/jpg;base64,AAAA"],
    files: [{ name: "x" }, { name: 'a"b', mediaRef: "m.txt", fileType: "text/plain", fileSize: 3 }],
  });
  // "/p/secret" and "/p/docs" are missing from the expected text, since the tree marks one as
  // ignored and the other as a folder. The attachment "x" has no content and no mediaRef, so it
  // gives no block. The type image/jpg becomes image/jpeg, and the quote in a"b is escaped to keep
  // the attribute intact.
  expect(blocks).toEqual([
    {
      type: "text",
      text: '<FILE_CONTENTS>\n<file name="a">\ntext\n</file>\n\n<file name="gone">\n(Not here: its contents can\'t be sent.)\n</file>\n\n<file name="empty">\n</file>\n\n<file name="link">\n(Not read: this is a link that leads out of the project.)\n</file>\n\n\n</FILE_CONTENTS>\n\n<USER_PROMPT>\nWhy?\n</USER_PROMPT>',
    },
    {
      type: "text",
      text: "[Image attachment: image (image/jpeg, ~0KB) — use Read tool or re-attach to view]",
    },
    { type: "image", source: { type: "base64", media_type: "image/jpeg", data: "AAAA" } },
    {
      type: "text",
      text: '<attached_file name="a&quot;b" path=".vantre/chats/chat-1/media/m.txt" note="This is a copy. To change the user\'s own file, find it or ask where it is." size="3" />',
    },
  ]);
});

it("asks which files are needed, with the question in place", async () => {
  // "$&" here and "$$" in the prompt are special in replacement strings: "$$" would shrink to "$"
  // if it were used as one.
  host.answer("get-all-file-summaries", () => ({
    summaries: [{ file_path: "/p/src/b.ts", summary: "Costs $&." }],
  }));
  const turn = { currentPath: "/p", chatId: "1", chatHistory: [] };
  const [asked, question] = await PromptBuilder.buildFileSelectionMessages({
    ...turn,
    prompt: "Where is $$?",
  });
  expect(asked).toMatchObject({ role: "assistant", content: expect.stringContaining("src/b.ts: Costs $&.") });
  expect(asked.content).toContain("<user_instructions>\r\nWhere is $$?\r\n</user_instructions>");
  expect(question).toEqual({ role: "user", content: "Where is $$?" });
  // Without a prompt, the placeholder stays in the text.
  const [unasked] = await PromptBuilder.buildFileSelectionMessages({ ...turn, prompt: "" });
  expect(unasked.content).toContain("{{USER_PROMPT}}");
});

it("asks for a title only while the chat has none", async () => {
  // A null title stands for a chat that the host doesn't know: the list comes back empty.
  const messages = (title: string | null) => {
    host.answer("chat:get-chats-by-ids", () => (title === null ? [] : [{ id: "c", title }]));
    return PromptBuilder.buildChatTitleMessages({ currentPath: "/p", sessionId: "c", prompt: "Fix $&" });
  };
  // " Chat " counts as no title even with spaces around it, so messages are built. A real title
  // gives undefined, and an unknown chat is treated like an untitled one.
  expect((await messages(" Chat "))?.[1].content).toContain("Fix $&");
  expect(await messages("Fix login")).toBeUndefined();
  expect(await messages(null)).toHaveLength(2);
  // "Chat" and blank titles say nothing about a group, so nothing is left to name it by. In the
  // next call "Chat" is dropped from the list and the other two titles remain.
  expect(PromptBuilder.buildGroupNameMessages(["Chat", " "])).toBeUndefined();
  expect(PromptBuilder.buildGroupNameMessages(["Chat", "API docs", "Login $&"])?.[1].content).toContain(
    "<tab_titles>\r\nAPI docs\nLogin $&\r\n</tab_titles>",
  );
});

/**
 * Has no remoteOrigin, which leads to "Remote: not configured" in the tests below.
 */
const git: ProjectGitStatus = {
  hasGitFolder: true,
  gitCliInstalled: true,
  gitCliVersion: "2.40",
  ghCliInstalled: false,
  glabCliInstalled: false,
} as ProjectGitStatus;

it("tells how the project is kept", () => {
  const counted = buildGitStatusSection(git, "p", true);
  expect(counted).toContain("Remote: not configured\nCommit your work");
  expect(buildGitStatusSection(git, "p", false)).toBe(
    "✓ Project is under version control\nGit CLI: installed (v2.40)\nRemote: not configured",
  );
  // With git and the GitHub CLI both installed, no install steps are listed and "Initialize git"
  // becomes number 1. The name "My App (beta)!" first turns into "My-App--beta--" and then loses
  // the hyphens at its end.
  const bare = { ...git, hasGitFolder: false, ghCliInstalled: true, ghCliVersion: "2" };
  expect(buildGitStatusSection(bare, "My App (beta)!", true)).toContain(
    '1. Initialize git: `git init`\n2. Create initial commit: `git add . && git commit -m "Initial commit"`\n3. Create GitHub repo: `gh repo create My-App--beta --private --source=. --push`\n\n',
  );
  expect(buildGitStatusSection(null, "p", true)).toBe("");
});

it("lists documentation only of what is switched on", () => {
  const docsIndexContent =
    "| Graphs | dag.md | <!-- requires:enableDAG --> |\n| Chats | chats.md |\nPlain <!-- requires:other -->\n\n";
  // Cuts off the introduction and the blank line after it, so that only the index lines are
  // compared.
  const section = (featureFlags: object) =>
    buildDocsIndexSection({ docsDirPath: "/docs", docsIndexContent, featureFlags }).split("\n").slice(2);
  // The mark filled a table cell of its own, so removing it also takes the row's last bar, which
  // is then put back. "Plain" is dropped because its flag isn't set.
  expect(section({ enableDAG: true })).toEqual(["| Graphs | dag.md |", "| Chats | chats.md |"]);
  // Any truthy flag counts, not just true. "Plain" has no bars around its mark, so none is added.
  expect(section({ other: 1 })).toEqual(["| Chats | chats.md |", "Plain"]);
  expect(buildDocsIndexSection({ docsDirPath: "", docsIndexContent, featureFlags: {} })).toBe("");
});

it("gives up a message whose files take too long", async () => {
  // The fake clock has to run before awaitAttachments starts its timer, or advancing it would have
  // no effect.
  vi.useFakeTimers();
  const { awaitAttachments } = await import("./attachments/awaitAttachments");
  // The expectation is attached before the clock moves, so the rejection already has a handler
  // when it occurs.
  const waiting = expect(awaitAttachments([new Promise(() => {})], "file")).rejects.toThrow(
    "file: media resolution timed out after 120s",
  );
  await vi.advanceTimersByTimeAsync(120_000);
  await waiting;
  // A single failed file is skipped and the others are kept; only the timeout rejects the whole
  // call.
  expect(await awaitAttachments([Promise.reject(new Error("no")), Promise.resolve(1)], "file")).toEqual([1]);
  vi.useRealTimers();
});
