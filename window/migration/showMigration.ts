/*
 * Fills the migration page's existing elements from progress reports. Reports come from a
 * subscription and from one request for the current state, and both go through the same `render`.
 * The retry button only starts another attempt; what comes of it is shown by later reports.
 */
import type { MigrationProgress } from "../../contract";
import type { MigrationAPI } from "../bridge/publishMigration";

/**
 * The keys are also the list of known statuses: `stepRow` treats others as pending.
 */
const ICONS: Record<string, string> = { completed: "✓", in_progress: "", error: "✕", pending: "" };

/** Shows the progress of moving the stored settings, and a button for trying again if that fails. */
export function showMigration(api: MigrationAPI): void {
  // The cast hides a null, so the page must contain each id that is used here.
  const find = <Found extends HTMLElement>(id: string) => document.getElementById(id) as Found;
  const retry = find<HTMLButtonElement>("retry");

  // Each report replaces the whole view, so one without a message also clears an earlier error.
  const render = ({ overallPercent, steps, errorMessage }: MigrationProgress): void => {
    find("filled").style.width = `${overallPercent}%`;
    find("bar").setAttribute("aria-valuenow", String(Math.round(overallPercent)));
    find("percent").textContent = `${Math.round(overallPercent)}%`;
    find("steps").replaceChildren(...steps.map(({ label, status }) => stepRow(label, status)));
    find("error").textContent = errorMessage ?? "";
    find("error").hidden = !errorMessage;
    retry.hidden = !errorMessage;
  };

  // Subscribes before asking for the state, so that no report in between is missed.
  api.onProgress(render);
  api
    .getProgress()
    .then(render)
    .catch((error) => console.error("Failed to get migration progress:", error));
  // The button is disabled before the first wait, so a second click can't start another attempt. A
  // failure is caught, so the button always comes back.
  retry.addEventListener("click", async () => {
    retry.disabled = true;
    retry.textContent = "Retrying...";
    await api.retry().catch((error) => console.error("Failed to retry migration:", error));
    retry.disabled = false;
    retry.textContent = "Retry Migration";
  });
}

/**
 * `append` adds the label as a text node, so markup in it isn't interpreted.
 */
function stepRow(label: string, status: string): HTMLLIElement {
  const row = document.createElement("li");
  row.dataset.status = status in ICONS ? status : "pending";
  const icon = document.createElement("span");
  icon.className = "icon";
  icon.ariaHidden = "true";
  icon.textContent = ICONS[row.dataset.status] ?? "";
  row.append(icon, label);
  return row;
}
