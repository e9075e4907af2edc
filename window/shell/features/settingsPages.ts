import { BenchmarkSettingsTab } from "../../benchmarks";
import { CompanionSettingsPage } from "../../companion";
import { hostOffers } from "../../core";
import { HooksSettingsTab, MCPSettingsTab, SkillsSettingsTab } from "../../extensions";
import {
  ChartIcon,
  CodeIcon,
  EyeOffIcon,
  GraphIcon,
  HookIcon,
  KeyboardIcon,
  LockIcon,
  MicrophoneIcon,
  PhoneIcon,
  PlugIcon,
  ServerIcon,
  SettingsIcon,
  SkillIcon,
  SparkleIcon,
  TerminalIcon,
} from "../../kit";
import { CodeMapSettingsPage, ModelsSettingsPage } from "../../models";
import { TerminalSettingsPage } from "../../panels";
import {
  CodeSettingsPage,
  GeneralSettingsPage,
  PermissionsSettingsPage,
  PhoneAccessSettings,
  PrivacySettingsTab,
  type SettingsPages,
  ShortcutsSettingsPage,
} from "../../settings";
import { VoiceSettingsPage } from "../../voice";

/** The page of each settings tab. A tab without a page isn't shown. */
export const SETTINGS_PAGES: SettingsPages = {
  general: { title: "settings:tabs.general", icon: SettingsIcon, Page: GeneralSettingsPage },
  llm_providers: { title: "settings:tabs.models.alt", icon: PlugIcon, Page: ModelsSettingsPage },
  voice: { title: "settings:tabs.voice", icon: MicrophoneIcon, Page: VoiceSettingsPage },
  skills: { title: "settings:tabs.skills.alt", icon: SkillIcon, Page: SkillsSettingsTab },
  mcp_servers: { title: "settings:tabs.mcp.label", icon: ServerIcon, Page: MCPSettingsTab },
  hooks: { title: "settings:tabs.hooks", icon: HookIcon, Page: HooksSettingsTab },
  shortcuts: { title: "settings:tabs.shortcuts.alt", icon: KeyboardIcon, Page: ShortcutsSettingsPage },
  ...(hostOffers("phoneAccess") && {
    phone_access: { title: "settings:tabs.phoneAccess.alt", icon: PhoneIcon, Page: PhoneAccessSettings },
  }),
  privacy_analytics: { title: "settings:tabs.privacy.alt", icon: EyeOffIcon, Page: PrivacySettingsTab },
  code_map: { title: "settings:tabs.codeMap", icon: GraphIcon, Page: CodeMapSettingsPage },
  code: { title: "settings:tabs.code", icon: CodeIcon, Page: CodeSettingsPage },
  terminal: { title: "settings:tabs.terminal.alt", icon: TerminalIcon, Page: TerminalSettingsPage },
  companion: { title: "settings:tabs.companion.alt", icon: SparkleIcon, Page: CompanionSettingsPage },
  permissions: { title: "settings:tabs.permissions", icon: LockIcon, Page: PermissionsSettingsPage },
  benchmark: { title: "settings:tabs.benchmark.alt", icon: ChartIcon, Page: BenchmarkSettingsTab },
};
