/*
 * Wraps settings pages and the Markdown body in lazy views. Each loader imports its module
 * dynamically and picks the named component, so nothing here imports those modules up front.
 */
import { lazyView, type SettingsPageProps } from "../kit";

export const SkillsSettingsTab = lazyView<SettingsPageProps>(
  async () => (await import("./skills/installed/SkillsSettingsTab")).SkillsSettingsTab,
);
export const MCPSettingsTab = lazyView<SettingsPageProps>(
  async () => (await import("./mcp/MCPSettingsTab")).MCPSettingsTab,
);
export const HooksSettingsTab = lazyView<SettingsPageProps>(
  async () => (await import("./hooks/HooksSettingsTab")).HooksSettingsTab,
);
export const SkillBodyMarkdown = lazyView<{ children?: string }>(
  async () => (await import("./parts/ForeignMarkdown")).SkillBodyMarkdown,
);
