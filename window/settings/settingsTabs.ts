export const SettingsTab = {
  GENERAL: "general",
  CODE: "code",
  CODE_MAP: "code_map",
  MODELS: "llm_providers",
  PERMISSIONS: "permissions",
  SKILLS: "skills",
  MCP_SERVERS: "mcp_servers",
  HOOKS: "hooks",
  TERMINAL: "terminal",
  VOICE: "voice",
  SHORTCUTS: "shortcuts",
  PRIVACY: "privacy_analytics",
  COMPANION: "companion",
  BENCHMARK: "benchmark",
  PHONE_ACCESS: "phone_access",
} as const;

export type SettingsTab = (typeof SettingsTab)[keyof typeof SettingsTab];

/** The English names of the tabs, by which the companion opens them. */
export const SETTINGS_TAB_LABELS: Readonly<Record<SettingsTab, string>> = {
  general: "General",
  code: "Code",
  code_map: "Code Map",
  llm_providers: "Models",
  permissions: "Permissions",
  skills: "Skills",
  mcp_servers: "MCP",
  hooks: "Hooks",
  terminal: "Terminal",
  voice: "Voice",
  shortcuts: "Shortcuts",
  privacy_analytics: "Privacy",
  companion: "Companion",
  benchmark: "Benchmark",
  phone_access: "Phone Access",
};

/** The tabs in the order in which they stand, the everyday ones first. */
export const SETTINGS_TAB_GROUPS: readonly { tab: SettingsTab; group: "primary" | "advanced" }[] = [
  { tab: "general", group: "primary" },
  { tab: "llm_providers", group: "primary" },
  { tab: "skills", group: "primary" },
  { tab: "mcp_servers", group: "primary" },
  { tab: "voice", group: "primary" },
  { tab: "shortcuts", group: "primary" },
  { tab: "phone_access", group: "primary" },
  { tab: "privacy_analytics", group: "primary" },
  { tab: "code", group: "advanced" },
  { tab: "code_map", group: "advanced" },
  { tab: "hooks", group: "advanced" },
  { tab: "terminal", group: "advanced" },
  { tab: "permissions", group: "advanced" },
  { tab: "benchmark", group: "advanced" },
  { tab: "companion", group: "advanced" },
];

/** Finds the tab for a request to open the settings, by id or label. "system-prompts" is an old name. */
export function readSettingsTab(name: unknown): SettingsTab | undefined {
  if (name === "system-prompts") return SettingsTab.MODELS;
  const wanted = String(name).toLowerCase();
  return Object.values(SettingsTab).find(
    (tab) => tab === wanted || SETTINGS_TAB_LABELS[tab].toLowerCase() === wanted,
  );
}
