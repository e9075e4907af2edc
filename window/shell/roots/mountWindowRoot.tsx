import { createRoot } from "react-dom/client";
import { getErrorMessage } from "../../core";
import { IconStyle } from "../../kit";
import { ErrorBoundary } from "../errors/ErrorBoundary";
import { AuthGate } from "../signIn/AuthGate";
import { RestartConfirmModal } from "../signIn/RestartConfirmModal";
import { WindowProjectRoot } from "./WindowProjectRoot";

export function mountWindowRoot(): void {
  const element = document.getElementById("root") as HTMLElement;
  try {
    createRoot(element).render(
      <IconStyle>
        <ErrorBoundary>
          <AuthGate>
            <WindowProjectRoot />
          </AuthGate>
          <RestartConfirmModal />
        </ErrorBoundary>
      </IconStyle>,
    );
  } catch (error) {
    showStartFailure(element, error);
  }
}

/** Stands without any of the window's own code, which has just failed. */
function showStartFailure(element: HTMLElement, error: unknown): void {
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
