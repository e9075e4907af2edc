/**
 * What users add to the agent: skills, MCP servers and hooks. The host runs them; this folder has the stores that
 * mirror them and their three settings pages. `parts/` holds what these pages share.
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
