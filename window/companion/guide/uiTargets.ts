import { usePaneLayoutStore } from "../../core";

/** `summary` describes the element to the model. */
const target = <const Id>(id: Id, summary: string) => ({ id, summary });

/** The elements that the companion can point at. Each has its id as `data-companion-target`. */
export const UI_ELEMENT_CATALOGUE = [
  target("chat-input", "Multi-line text area where you compose prompts. Slash commands open from here too."),
  target(
    "send-button",
    "Submits the current prompt to the model. Becomes a stop button while a response is streaming.",
  ),
  target("model-selector", "Dropdown that picks the model used for the current chat tab."),
  target("chat-header", "Tab title bar at the top of each chat."),
  target("new-tab-button", "Opens a fresh chat tab."),
  target("settings-icon", "Gear icon in the sidebar — opens the Vantre settings panel."),
  target(
    "companion-sidebar-icon",
    "Icon in the sidebar — opens the Companion panel for an on-demand voice + chat session.",
  ),
  target("side-panel-files", "Folder icon in the sidebar — opens the project file explorer."),
  target("settings-tab-general", "General tab in the Vantre settings panel."),
  target("settings-tab-models", "Models tab in the Vantre settings panel — manage providers and API keys."),
  target("settings-tab-mcp", "MCP tab in the Vantre settings panel — manage Model Context Protocol servers."),
];

export type UiTargetId = (typeof UI_ELEMENT_CATALOGUE)[number]["id"];

/** The visible element with this id. If several panes have one, that of the active pane. */
export function findTarget(id: string): HTMLElement | undefined {
  const shown = [
    ...document.querySelectorAll<HTMLElement>(`[data-companion-target="${CSS.escape(id)}"]`),
  ].filter((element) => element.checkVisibility({ visibilityProperty: true }));
  const pane = `[data-pane-id="${CSS.escape(usePaneLayoutStore.getState().activePaneId)}"]`;
  return shown.find((element) => element.closest(pane)) ?? shown[0];
}

/**
 * Focuses the element, or the first focusable one inside it. Returns whether that worked: an open question keeps the
 * focus.
 */
export function focusCompanionTarget(id: string): boolean {
  const element = findTarget(id);
  if (document.activeElement?.closest("[role=alertdialog]")) return false;
  const inner = (selector: string) => element?.querySelector<HTMLElement>(selector);
  (inner("[contenteditable=true]") ?? inner("button") ?? element)?.focus();
  return element?.contains(document.activeElement) ?? false;
}
