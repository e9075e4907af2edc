/*
 * Decides what the model is told about skills and which of them it may load. Everything here uses
 * the same filter, so skills that the model can't invoke are neither listed nor counted. Up to the
 * threshold the prompt lists each skill; above it, the prompt only points to the search tool.
 */
import { escapeMarkupAttribute, isModelInvocableSkill, type Skill } from "../../../contract";
import { fileUrlOf } from "../../core";
import { useSkillsStore } from "./skillsStore";

/** With more skills than this, the prompt lists none and the model searches. */
const SKILL_SEARCH_THRESHOLD = 20;

/**
 * The default is read at each call, so the answer follows the store. Passing undefined also
 * selects the store's skills.
 */
const listModelInvocableSkills = (among = useSkillsStore.getState().skills) =>
  among.filter(isModelInvocableSkill);

export const canModelLoadSkill = (name: string): boolean =>
  listModelInvocableSkills().some((skill) => skill.name === name);

/**
 * Must use the same comparison as the section below, or the prompt could name a search tool while
 * this says there is no search. 20 skills are listed, 21 are searched.
 */
export const isSkillSearchMode = (): boolean => listModelInvocableSkills().length > SKILL_SEARCH_THRESHOLD;

/** What the system prompt says about skills: about those of the shown project, unless others are given. */
export function buildAvailableSkillsSection(among?: Skill[]): string {
  // The filter returns a new array, so the sort below leaves the caller's list and the store in
  // their order. Sorting by name keeps the text independent of the order in which skills were
  // loaded.
  const skills = listModelInvocableSkills(among);
  if (!skills.length) return "";
  if (skills.length > SKILL_SEARCH_THRESHOLD)
    return `You have ${skills.length} installed skills: specialized instruction bundles for specific tasks. They are not listed here, to keep the prompt small. To use them, call the \`skill_search\` tool with a short description of the task (for example, "extract tables from a pdf" or "set up pytest with fixtures"); it returns the best-matching skill names and descriptions. Then load the one you want with \`invoke_skill\`. Whenever a task might be covered by a skill, search before doing the work by hand.`;
  return [
    "Skills are bundles of specialized instructions for specific tasks. When a user request matches a skill description below, call the `invoke_skill` tool with the matching `name` to load the full instructions. Skills are listed by `<name>` and `<description>` only. Load the body on demand.",
    "",
    "<available_skills>",
    ...skills
      .sort((a, b) => (a.name < b.name ? -1 : 1))
      .flatMap(({ name, description, filePath }) => [
        "  <skill>",
        `    <name>${escapeMarkupAttribute(name)}</name>`,
        `    <description>${escapeMarkupAttribute(description.replace(/\s+/g, " ").trim())}</description>`,
        `    <location>${escapeMarkupAttribute(fileUrlOf(filePath))}</location>`,
        "  </skill>",
      ]),
    "</available_skills>",
  ].join("\n");
}
