import { usePaneLayoutStore } from "../../core";

export interface UiTarget {
  id: string;
  name: string;
  /** for the model */
  summary: string;
}

const target = (id: string, name: string, summary: string): UiTarget => ({ id, name, summary });

/** The elements that the companion knows. Each carries its id as `data-companion-target`. */
export const UI_ELEMENT_CATALOGUE = [
  target(
    "chat-input",
    "Chat input",
    "Multi-line text area where you compose prompts. Slash commands open from here too.",
  ),
  target(
    "send-button",
    "Send button",
    "Submits the current prompt to the model. Becomes a stop button while a response is streaming.",
  ),
  target("model-selector", "Model selector", "Dropdown that picks the model used for the current chat tab."),
  target("chat-header", "Chat header", "Tab title bar at the top of each chat."),
  target("new-tab-button", "New tab button", "Opens a fresh chat tab."),
  target("settings-icon", "Settings icon", "Gear icon in the sidebar — opens the Vantre settings panel."),
  target(
    "companion-sidebar-icon",
    "Companion sidebar icon",
    "Icon in the sidebar — opens the Companion panel for an on-demand voice + chat session.",
  ),
  target("side-panel-files", "Files panel", "Folder icon in the sidebar — opens the project file explorer."),
  target("settings-tab-general", "General settings tab", "General tab in the Vantre settings panel."),
  target(
    "settings-tab-models",
    "Models settings tab",
    "Models tab in the Vantre settings panel — manage providers and API keys.",
  ),
  target(
    "settings-tab-mcp",
    "MCP settings tab",
    "MCP tab in the Vantre settings panel — manage Model Context Protocol servers.",
  ),
];

/** The one in sight; of several panes, the active one's. */
export function findTarget(id: string): HTMLElement | undefined {
  const shown = [
    ...document.querySelectorAll<HTMLElement>(`[data-companion-target="${CSS.escape(id)}"]`),
  ].filter((element) => element.checkVisibility({ visibilityProperty: true }));
  const pane = `[data-pane-id="${CSS.escape(usePaneLayoutStore.getState().activePaneId)}"]`;
  return shown.find((element) => element.closest(pane)) ?? shown[0];
}

/** A target may be a frame around what takes the keyboard. Answers whether that has it now. */
export function focusCompanionTarget(id: string): boolean {
  const element = findTarget(id);
  const inner = (selector: string) => element?.querySelector<HTMLElement>(selector);
  (inner("[contenteditable=true]") ?? inner("button") ?? element)?.focus();
  return element?.contains(document.activeElement) ?? false;
}
