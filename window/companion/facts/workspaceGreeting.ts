/*
 * Adds a first message from the companion to a new workspace, written by a model or, failing that,
 * composed from the facts. It saves the facts for the project first, then gives the user time to
 * start a conversation, and checks again after each long wait.
 */
import { isActiveProviderLocal } from "../../composer";
import { invokeIpc, sleep } from "../../core";
import { activeModels } from "../session/activeModels";
import { getCompanionSessionController } from "../session/CompanionSessionController";
import { getCompanionProjectContext } from "../session/projectContext";
import { useCompanionSessionStore } from "../session/sessionStore";
import { composeWorkspaceGreeting } from "./composeWorkspaceGreeting";
import { readOnboardingFacts } from "./onboardingFacts";
import { loadProjectOnboardingFacts, saveProjectOnboardingFacts } from "./storedCopies";

function wouldInterrupt(): boolean {
  const { lifecycleState, messages } = useCompanionSessionStore.getState();
  return lifecycleState === "active" || messages.length > 0;
}

/** Greets the user in the project that the onboarding created, unless a conversation has already started. */
export async function injectWorkspaceGreeting(projectRoot: string): Promise<boolean> {
  const facts = await readOnboardingFacts();
  if (!loadProjectOnboardingFacts(projectRoot)) saveProjectOnboardingFacts(projectRoot, facts);
  // Up to 40 waits of 100 ms, cut short once a conversation starts.
  for (let waited = 0; waited < 4000 && !wouldInterrupt(); waited += 100) await sleep(100);
  if (wouldInterrupt()) return false;
  // Unconfirmed facts stay out of the request; the composed greeting still looks at their tempo.
  const asked = invokeIpc("companion:generate-entry-greeting", {
    projectRoot,
    facts: { ...facts, unconfirmed: undefined },
    projectContext: await getCompanionProjectContext(projectRoot),
    activeProviderIsLocal: isActiveProviderLocal(),
    ...activeModels(),
  });
  // An error, an empty text or more than 10 seconds leads to the composed greeting. The request
  // itself isn't cancelled.
  const written = (await Promise.race([asked.catch(() => undefined), sleep(10_000)]))?.data?.text;
  if (wouldInterrupt()) return false;
  getCompanionSessionController().addTurn("assistant", written || composeWorkspaceGreeting(facts));
  return true;
}
