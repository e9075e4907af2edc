/*
 * Picks the root component for this window's role and renders it into the page's `root` element.
 * If that throws, a plain page with the error and a restart button takes its place.
 */
import { createRoot } from "react-dom/client";
import { getErrorMessage } from "../../core";
import { IconStyle } from "../../kit";
import { GlobalDictationHost } from "../../voice";
import { EndQuestion } from "../dialogs/EndQuestion";
import { ErrorBoundary } from "../errors/ErrorBoundary";
import { AuthGate } from "../signIn/AuthGate";
import { RestartConfirmModal } from "../signIn/RestartConfirmModal";
import { windowRole } from "../start/initStores";
import { ExecutorRoot } from "./ExecutorRoot";
import { WindowProjectRoot } from "./WindowProjectRoot";

/**
 * The restart dialog is a sibling of the gate, so it stays mounted whatever the gate shows.
 */
const MainWindowRoot = () => (
  <>
    <AuthGate>
      <WindowProjectRoot />
    </AuthGate>
    <RestartConfirmModal />
  </>
);

/**
 * The keys have to cover the values of `windowRole()`, because the result is rendered without a
 * fallback.
 */
const ROOTS = { main: MainWindowRoot, dictation: GlobalDictationHost, "routine-executor": ExecutorRoot };

export function mountWindowRoot(): void {
  const Root = ROOTS[windowRole()];
  const element = document.getElementById("root") as HTMLElement;
  // Catches only what setting up the root throws. React renders components later, so errors inside
  // `Root` go to the `ErrorBoundary`.
  try {
    createRoot(element).render(
      <IconStyle>
        <ErrorBoundary>
          <Root />
        </ErrorBoundary>
        {Root === MainWindowRoot && <EndQuestion />}
      </IconStyle>,
    );
  } catch (error) {
    showStartFailure(element, error);
  }
}

/** Uses neither React nor the translated texts, because they may be what has failed. */
function showStartFailure(element: HTMLElement, error: unknown): void {
  // Setting `textContent` shows any markup in an error message as plain characters.
  const make = (tag: string, text: string) =>
    Object.assign(document.createElement(tag), { textContent: text });
  const restart = make("button", "Restart Application");
  restart.addEventListener("click", () => location.reload());
  element.replaceChildren(
    make("h1", "Application Error"),
    make("p", "The application failed to start due to an error."),
    make("p", getErrorMessage(error)),
    restart,
  );
}
