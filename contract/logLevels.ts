/** How severe a message is; a lower number is more severe. */
export const LogLevel = { ERROR: 0, WARN: 1, INFO: 2, DEBUG: 3, TRACE: 4 } as const;
export type LogLevel = (typeof LogLevel)[keyof typeof LogLevel];
export type LogLevelName = keyof typeof LogLevel;

/** What a message is about. Each category has its own level, and its value appears in the log's lines. */
export const LogCategory = {
  GENERAL: "GENERAL",
  TOKEN_COUNTER: "TOKEN",
  SUMMARY_GENERATOR: "SUMMARY",
  DATABASE: "DB",
  FILE_BROWSER: "FILE",
  MAIN: "MAIN",
  RENDERER: "RENDERER",
  IPC: "IPC",
  ERROR_REPORTING: "ERROR_REPORTING",
  APP: "APP",
  CHAT: "CHAT",
  WINDOW_MANAGER: "WINDOW_MANAGER",
  MENU: "MENU",
  AUTO_UPDATE: "AUTO_UPDATE",
  LIFECYCLE: "LIFECYCLE",
  TERMINAL: "TERMINAL",
  SEARCH: "SEARCH",
  STREAM_PROCESSING: "STREAM_PROCESSING",
  DIFF: "DIFF",
  BENCHMARK: "BENCHMARK",
  SHELL: "SHELL",
  VOICE: "VOICE",
  GRAPH: "GRAPH",
  SKILLS: "SKILLS",
  HOOKS: "HOOKS",
  ROUTINES: "ROUTINES",
  CHAT_STORE: "CHAT_STORE",
  STORE_SYNC: "STORE_SYNC",
  SKILLS_STORE: "SKILLS_STORE",
} as const;
export type LogCategory = (typeof LogCategory)[keyof typeof LogCategory];
