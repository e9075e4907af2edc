// @vitest-environment happy-dom
import { beforeEach, expect, test } from "vitest";
import { createBridge } from "../../bridge";
import { createFakeTransport } from "../../bridge/fakeTransport";
import { readFileDiffs } from "./diff/readFileDiffs";
import { computeGraphRows, computeLaneTransitions } from "./graph/lanes";
import { refresh, selectRepository, setProjectPath, syncHead } from "./loads";
import { setCommitMessage } from "./messageDrafts";
import { useSourceControlStore } from "./store";
import { commit, pull, stageFiles, suggestCommitMessage } from "./writes";

const { getState } = useSourceControlStore;
const ok = (data: unknown) => ({ ok: true, data });
/**
 * Shared by the answers to "git:repo-info" and "git:head", so syncHead finds no difference unless
 * a test changes a field.
 */
const HEAD = {
  branch: "main",
  branches: ["main"],
  refsStamp: "1",
  inProgressOperation: null,
  indexStamp: "1",
};
let host: ReturnType<typeof createFakeTransport>;

beforeEach(() => {
  host = createFakeTransport();
  // Puts the bridge on `window`, where the loads look for the host, so their calls end up at the
  // fake transport.
  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
  host.answer("git:repo-info", () => ok({ ...HEAD, head: "a" }));
  host.answer("git:working-changes", () => ok([]));
  host.answer("git:commits", () => ok([]));
  localStorage.clear();
  // setProjectPath ignores an unchanged path, so going through null is what resets the state that
  // the last test left in "/one". Storage is cleared before, because the draft is read from it.
  setProjectPath(null);
  setProjectPath("/one");
});

test("a write that ends after a change of project leaves the new one alone", async () => {
  // The promise's callback runs at once and replaces this, so the test can decide when the commit
  // ends.
  let finish = (_answer: unknown) => {};
  const answer = new Promise((resolve) => {
    finish = resolve;
  });
  host.answer("git:commit", () => answer);
  setCommitMessage("Same");
  const committing = commit();
  setProjectPath("/two");
  // Both projects hold the same text on purpose: a cleanup that went by the text alone would also
  // delete the draft of "/two".
  setCommitMessage("Same");
  finish(ok({ summary: "Committed" }));
  await committing;
  expect(getState()).toMatchObject({ commitMessage: "Same", writeNotice: null, busy: null });
  setProjectPath("/one");
  // The draft of "/one" was committed and is gone, although another project was open when the
  // commit ended.
  expect(getState().commitMessage).toBe("");
  setProjectPath("/two");
  expect(getState().commitMessage).toBe("Same");
});

test("the notice of a commit stays until another commit is checked out", async () => {
  // Changes both answers together, so that refresh and syncHead agree on the commit that is
  // checked out.
  const checkOut = (sha: string) => {
    host.answer("git:repo-info", () => ok({ ...HEAD, head: sha }));
    host.answer("git:head", () => ok({ ...HEAD, sha }));
  };
  await refresh();
  // The head moves only when the commit runs, so the notice is first seen with "b".
  host.answer("git:commit", () => {
    checkOut("b");
    return ok({ summary: "Committed b" });
  });
  setCommitMessage("Same");
  await commit();
  await refresh();
  expect(getState().writeNotice).toMatchObject({ text: "Committed b" });
  checkOut("amended");
  // The head differs from "b", so syncHead calls refresh, and stillNews drops the notice there.
  await syncHead();
  expect(getState().writeNotice).toBeNull();
});

test("a suggested message replaces none that was typed meanwhile", async () => {
  host.answer("git:suggest-commit-message", () => ok("Suggested"));
  const suggesting = suggestCommitMessage(null);
  // Typed while the suggestion is on its way, because `suggesting` isn't awaited yet.
  setCommitMessage("Mine");
  await suggesting;
  expect(getState().commitMessage).toBe("Mine");
  // Text that was there before the request doesn't count as typed meanwhile, so "Mine" is
  // replaced.
  await suggestCommitMessage(null);
  expect(getState().commitMessage).toBe("Suggested");
});

test("a pull's failure stays in view when a file is staged right after it, until its conflicts are gone", async () => {
  host.answer("git:working-changes", () => ok([{ kind: "unmerged", path: "a.ts" }]));
  // Collects the open calls in the order they were made: 0 is the pull, 1 the staging.
  const answers: ((answer: unknown) => void)[] = [];
  for (const channel of ["git:pull", "git:stage"] as const)
    host.answer(channel, () => new Promise((resolve) => answers.push(resolve)));
  const [pulling, staging] = [pull(), stageFiles([])];
  answers[0]({ ok: false, code: "CONFLICTS", message: "a.ts" });
  await pulling;
  // The staging ends after the failed pull, and its success must not remove the pull's error.
  answers[1](ok({}));
  await staging;
  expect(getState().writeNotice).toMatchObject({ tone: "error", text: expect.stringContaining("a.ts") });
  host.answer("git:working-changes", () => ok([]));
  // A new sha makes syncHead refresh everything. The working changes then have no unmerged file,
  // which removes the notice.
  host.answer("git:head", () => ok({ ...HEAD, sha: "merged" }));
  await syncHead();
  expect(getState().writeNotice).toBeNull();
});

// Each row holds what differs in "git:head" and the lists that are read because of it. A new index
// stamp affects only the working changes; a new commit or refs stamp leads to a full refresh.
test.each([
  [{}, []],
  [{ indexStamp: "2" }, ["changes"]],
  [{ sha: "b" }, ["changes", "commits"]],
  [{ refsStamp: "2" }, ["changes", "commits"]],
])("after %j elsewhere it reads %j", async (moved, expected) => {
  await refresh();
  const read: string[] = [];
  // These answers are set after the first refresh, so `read` records only what syncHead causes.
  host.answer("git:head", () => ok({ ...HEAD, sha: "a", ...moved }));
  // `push` returns the new length, which is at least 1, so the expression goes on to the answer.
  host.answer("git:working-changes", () => read.push("changes") && ok([]));
  host.answer("git:commits", () => read.push("commits") && ok([]));
  await syncHead();
  expect(read).toEqual(expected);
});

test.each(["NOT_A_REPO", "INVALID_PATH", "GIT_FAILED"])("shows a repository again after %s", async (code) => {
  host.answer("git:discover-repos", () => ok([]));
  host.answer("git:repo-info", () => ({ ok: false, code, message: "" }));
  host.answer("git:head", () => ok({ ...HEAD, sha: "a" }));
  await refresh();
  await syncHead();
  // "git:head" already answers here, but "git:repo-info" still fails, so syncHead keeps the error
  // instead of reloading.
  expect(getState().repoError?.code).toBe(code);
  host.answer("git:repo-info", () => ok({ ...HEAD, head: "a" }));
  await syncHead();
  expect(getState()).toMatchObject({ repoError: null, repo: { head: "a" } });
});

test("below a plain folder it shows the chosen repository, else one with changes, and another when that is gone", async () => {
  // The handlers below read this variable on each call, so a new value acts like folders that were
  // deleted.
  let roots = ["/one/a", "/one/b"];
  host.answer("git:discover-repos", () =>
    ok(roots.map((root) => ({ root, changeCount: root === "/one/b" ? 1 : 0 }))),
  );
  // The project's folder exists without being a repository, while a deleted one below it is an
  // invalid path.
  host.answer("git:repo-info", (root: string) =>
    roots.includes(root) ? ok(HEAD) : { ok: false, code: root === "/one" ? "NOT_A_REPO" : "INVALID_PATH" },
  );
  const shown = async () => {
    await refresh();
    return getState().activeRepoPath;
  };
  // Nothing is remembered yet, so the one with a change count of 1 wins over the first in the
  // list.
  expect(await shown()).toBe("/one/b");
  await selectRepository("/one/a");
  // Drops the active repository from the store, so the next result has to come from the remembered
  // choice.
  setProjectPath(null);
  setProjectPath("/one");
  expect(await shown()).toBe("/one/a");
  roots = ["/one/b"];
  // "/one/a" is still remembered but no longer found, so the choice falls to the one with changes.
  expect(await shown()).toBe("/one/b");
  roots = [];
  // The array is filled from left to right, so the error is read after the refresh has ended.
  expect([await shown(), getState().repoError?.code]).toEqual([null, "NOT_A_REPO"]);
});

test.each([
  ["a merge", "m:ab a:r b:r r:", ["0", "0 through 1>1", "1 through 0>0", "0 converge 1>0"]],
  ["a first commit beside another lane", "a:r b:s r: s:", ["0", "1 through 0>0", "0 shift 1>0", "0"]],
])("lays out %s", (_what, history, expected) => {
  // Names are single letters: "m:ab" is split into characters and gives the commit m with the
  // parents a and b.
  const commits = history.split(" ").map(([sha, _colon, ...parents]) => ({ sha, parents }));
  const drawn = computeGraphRows(commits).map((row, place) => {
    const lanes = computeLaneTransitions(row, commits[place].parents.length > 0);
    // Gives the circle's position and then the other lanes. In the merge, both a and b lead to r,
    // so r has two input lanes: the first is its own, and the second ends in it as "converge 1>0".
    return [row.circleIndex, ...lanes.map(({ kind, from, to }) => `${kind} ${from}>${to}`)].join(" ");
  });
  expect(drawn).toEqual(expected);
});

test("reads a commit's patch with a quoted name, a move and a deletion", () => {
  // String.raw keeps the backslashes, since git writes the two bytes of "é" as octal escapes. The
  // last hunk removes the line "- x", which looks like "-- x" in the patch.
  const patch = String.raw`diff --git "a/\303\251" "b/\303\251"
--- "a/\303\251"
+++ "b/\303\251"
@@ -4,2 +4,2 @@
 same
-old
\ No newline at end of file
+new
diff --git a/from b/to
similarity index 100%
rename from from
rename to to
diff --git a/gone b/gone
deleted file mode 100644
--- a/gone
+++ /dev/null
@@ -1 +0,0 @@
-- x
`;
  // The marker for a missing newline yields no part of its own, and a pure move yields no hunks.
  expect(readFileDiffs(patch)).toMatchObject([
    {
      path: "é",
      hunks: [
        {
          oldStart: 4,
          parts: [{ value: "same\n" }, { value: "old\n", removed: true }, { value: "new\n", added: true }],
        },
      ],
    },
    { path: "to", origPath: "from", hunks: [] },
    { path: "gone", origPath: undefined, hunks: [{ parts: [{ value: "- x\n", removed: true }] }] },
  ]);
});
