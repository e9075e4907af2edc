import type { StartRecord } from "./socketTransport";

/** The data with which the window starts, or null without a host. Settings and keys are never in the HTML. */
export function readStart(): StartRecord | null {
  const inPage = document.getElementById("start")?.textContent;
  if (!inPage) return null;
  const start = JSON.parse(inPage) as Omit<StartRecord, "reads" | "hostKey">;
  return { ...start, ...askHost(start.role) };
}

/** Synchronous, since the stores need this data while their modules load. */
export function askHost(role: StartRecord["role"]): Pick<StartRecord, "reads" | "hostKey"> {
  const request = new XMLHttpRequest();
  request.open("POST", `start?role=${role}`, false);
  request.send();
  // Another program may be using the port by now. The page shows this error as a lost connection.
  if (request.status !== 200) throw new DOMException("The host has ended.", "NetworkError");
  return JSON.parse(request.responseText);
}
