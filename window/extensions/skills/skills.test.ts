// @vitest-environment happy-dom
import { expect, it } from "vitest";
import type { MarketplaceSkill, RegistrySearchAnswer, Skill } from "../../../contract";
import { loadMoreMarketplace, searchMarketplace, useMarketplaceStore } from "./marketplace/marketplaceStore";
import { parseSkillFrontmatter } from "./marketplace/parseSkillFrontmatter";
import { buildAvailableSkillsSection, isSkillSearchMode } from "./promptSection";
import { fetchSkills, skillsOf, useSkillsStore } from "./skillsStore";

/**
 * The description has markup and a line break, and the path has a space, so that the expected text
 * below shows the escaping.
 */
const skill = (name: string, more: Partial<Skill> = {}) =>
  ({
    name,
    description: "a <b>\n  & c",
    filePath: `/my skills/${name}/SKILL.md`,
    enabled: true,
    ...more,
  }) as Skill;

it("lists for the model the skills that it may load, up to twenty", () => {
  // Each of these is kept from the model for a different reason. They are in the store in every
  // case, so the counts below also prove that they aren't counted.
  const hidden = [
    skill("off", { enabled: false }),
    skill("manual", { disableModelInvocation: true }),
    skill("lost", { shadowedBy: "x" }),
  ];
  const withCount = (length: number) => {
    useSkillsStore.setState({
      skills: [...hidden, ...Array.from({ length }, (_, index) => skill(`s${index}`))],
    });
    return [buildAvailableSkillsSection(), isSkillSearchMode()];
  };
  // With only hidden skills, the section is empty and there is no search.
  expect(withCount(0)).toEqual(["", false]);
  expect(withCount(20)).toEqual([
    expect.stringContaining(
      "<description>a &lt;b&gt; &amp; c</description>\n    <location>file:///my%20skills/s19/SKILL.md<",
    ),
    false,
  ]);
  // 21 is the first count above the threshold.
  expect(withCount(21)).toEqual([expect.stringMatching(/^You have 21 installed skills/), true]);
});

it("drops the late answer to an older search, and asks for a failed page again", async () => {
  // Collects the requests with the function that answers each, so the test decides when and in
  // which order the answers arrive.
  const asked: { limit: number; answer(answer: RegistrySearchAnswer): void }[] = [];
  const searchRegistry = (_query: string, limit: number) =>
    new Promise((answer) => asked.push({ limit, answer }));
  Object.assign(window, { hostAPI: { skills: { searchRegistry } } });
  const found = (length: number) => ({
    skills: Array.from({ length }, (_, id) => ({ id: `a/b/${id}` }) as MarketplaceSkill),
  });
  // By the time this runs, the search passed as an argument has already made its request, so the
  // default of -1 answers the latest one.
  const answered = (request: Promise<void>, answer: RegistrySearchAnswer, at = -1) => {
    asked.at(at)?.answer(answer);
    return request.then(() => useMarketplaceStore.getState());
  };

  const older = searchMarketplace("p");
  await answered(searchMarketplace("pdf"), found(30));
  // Index 0 is the request for "p". Its single skill must not replace the 30 found for "pdf".
  expect((await answered(older, found(1), 0)).results).toHaveLength(30);
  // The failed request keeps the 30 results and the old limit, so more can still be loaded.
  expect(await answered(loadMoreMarketplace(), { errorReason: "unreachable" })).toMatchObject({
    hasMore: true,
    results: { length: 30 },
  });
  // The answer repeats the 30 shown skills and adds 15. As 45 is below the limit of 60, the list
  // is complete.
  expect(await answered(loadMoreMarketplace(), found(45))).toMatchObject({
    hasMore: false,
    error: undefined,
    results: { length: 45 },
  });
  // The second 60 is the repeated page: a failure must not move the limit on to 90.
  expect(asked.map(({ limit }) => limit)).toEqual([30, 30, 60, 60]);
});

// The cases cover a colon within quotes, a folded text, an unknown key, an inline list with a
// trailing comma, and a list with Windows line breaks.
it.each([
  [
    'name: "a: b"\ndescription: >\n  Reads\n  forms.\ntags:\n  - x',
    { name: "a: b", description: "Reads forms." },
  ],
  ["allowed-tools: [Read, 'Bash(git:*)', ]", { allowedTools: ["Read", "Bash(git:*)"] }],
  ["allowed-tools:\r\n  - Grep\r\n  - Glob", { allowedTools: ["Grep", "Glob"] }],
])("previews the head %j", (head, frontmatter) => {
  expect(parseSkillFrontmatter(`---\n${head}\n---\nBody`)).toEqual({ frontmatter, body: "Body" });
});

it("knows the skills after a fetch, also when another one overtook it, and waits for them in a message", async () => {
  const late = (name: string) => new Promise((answer) => setTimeout(answer, 0, [skill(name)]));
  // The first fetch is answered at once with no skills, the second one later with one skill.
  const answers = [Promise.resolve([]), late("late")];
  const skills = {
    getAll: () => answers.shift(),
    getFailed: async () => [],
    getLockfile: async () => ({ version: 2, skills: {} }),
    getSourceEnabled: async () => ({}),
  };
  Object.assign(window, { hostAPI: { skills } });
  // The race ends with whichever fetch resolves first. The store must contain the late skill even
  // then, so the overtaken fetch may not resolve early.
  await Promise.race([fetchSkills(), fetchSkills()]);
  expect(useSkillsStore.getState().skills).toMatchObject([{ name: "late" }]);
  answers.push(late("new"));
  // Deliberately not awaited: `skillsOf` itself has to wait for the running fetch, or it would
  // still return "late".
  void fetchSkills();
  expect(await skillsOf(undefined)).toMatchObject([{ name: "new" }]);
});
