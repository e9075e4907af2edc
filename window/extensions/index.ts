/**
 * What a user adds to the agent: skills, MCP servers and hooks. The host runs them all; here are the stores
 * that mirror it and the three pages of the settings. The room stands low, so that prompts, the composer and
 * the transcript can read the stores. `parts/` holds what the three pages share.
 */
export { fetchServers, useMCPStore } from "./mcp/mcpStore";
export { buildAvailableSkillsSection, canModelLoadSkill, isSkillSearchMode } from "./skills/promptSection";
export {
  fetchSkills,
  followSkills,
  skillsOf,
  useEnabledSkillNames,
  useSkillsStore,
} from "./skills/skillsStore";
export {
  commandsByRank,
  readSlashCommands,
  slashCommandsLoaded,
  useSlashCommandList,
} from "./slashCommands";
export * from "./views";
