import { readdir, rm } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { type ProfileFact, WORK_STYLE_AXES, type WorkStyle, type WorkStyleAxis } from "../../../contract";
import { createSaver } from "../../storage/createSaver";
import type { Project } from "../../storage/knownProjects";
import { readRecordFile } from "../../storage/readRecordFile";
import type { Fields } from "../../storage/shapes";
import type { Talks } from "./openTalks";

const STORED: Fields = {
  facts: [{ key: "string", source: "string", updatedAt: "number", "projectRoot?": "string" }],
};

export type Profile = Awaited<ReturnType<typeof openProfile>>;

export const isAxisValue = (axis: string, value: unknown): value is string =>
  Object.entries(WORK_STYLE_AXES).some(
    ([name, values]) => name === axis && values.some((one) => one === value),
  );

/**
 * Keeps what the voice assistant knows about the user, in a file that only this user can read. Functions that change a
 * fact return a promise, which resolves when the file is written.
 */
export async function openProfile(path: string, reportDamage: (what: string) => void, talks: Talks) {
  const stored = (await readRecordFile(path, reportDamage, STORED)).facts;
  let facts = (stored ?? []) as ProfileFact[];
  const save = createSaver(path, () => JSON.stringify({ facts }, null, 2), { mode: 0o600 });
  const forgetListeners: (() => void)[] = [];

  /** The facts for a project or, without `project`, the general ones. */
  const inScope = (project?: Project) =>
    facts
      .filter((fact) => fact.projectRoot === project?.id)
      .sort((a, b) => Number(b.userConfirmed) - Number(a.userConfirmed) || b.updatedAt - a.updatedAt);

  async function remove(fits: (fact: ProfileFact) => boolean): Promise<ProfileFact[]> {
    const removed = facts.filter(fits);
    facts = facts.filter((fact) => !fits(fact));
    await save();
    return removed;
  }

  return {
    /** the finished conversations; `forget` deletes them too, since they contain the facts */
    talks,
    remove,
    all: () => facts,
    byKey: (key: string) => inScope().filter((fact) => fact.key === key),
    /**
     * Returns one fact for each key. A fact about the project is preferred to a general one, a confirmed fact to a
     * guess, and a new fact to an older one.
     */
    best(project?: Project): ProfileFact[] {
      const ranked = [...(project ? inScope(project) : []), ...inScope()];
      return ranked.filter((fact) => ranked.find(({ key }) => key === fact.key) === fact);
    },
    put(fact: Omit<ProfileFact, "updatedAt">): Promise<void> {
      const others = facts.filter(
        ({ key, source, projectRoot }) =>
          key !== fact.key || source !== fact.source || projectRoot !== fact.projectRoot,
      );
      facts = [...others, { ...fact, updatedAt: Date.now() }];
      return save();
    },
    workStyle(project?: Project, scopedOnly?: boolean): WorkStyle {
      const style: WorkStyle = {};
      const ranked = [...(project ? inScope(project) : []), ...(scopedOnly ? [] : inScope())];
      for (const { key, value, userConfirmed } of ranked) {
        const axis = key.replace(/^work_style\./, "") as WorkStyleAxis;
        if (isAxisValue(axis, value))
          style[axis] ??= { axis, value, confidence: userConfirmed ? 1 : 0.5, userConfirmed };
      }
      return style;
    },
    /** The listener is called when the user deletes all facts. It must then delete its copies of them. */
    onForget: (listener: () => void) => void forgetListeners.push(listener),
    async forget(): Promise<void> {
      for (const listener of forgetListeners) listener();
      await Promise.all([remove(() => true), talks.forget()]);
      // If the file was ever damaged, the damaged version was renamed and still lies beside it. It contains facts too,
      // so it's deleted.
      const isLeftOver = (name: string) => name.startsWith(`${basename(path)}.`);
      for (const name of (await readdir(dirname(path))).filter(isLeftOver))
        await rm(join(dirname(path), name), { force: true });
    },
  };
}

export const describeFacts = (facts: ProfileFact[]): string =>
  facts
    .map(
      ({ key, value, userConfirmed }) =>
        `- ${key}: ${JSON.stringify(value)}${userConfirmed ? "" : " (a guess)"}`,
    )
    .join("\n") || "Nothing.";
